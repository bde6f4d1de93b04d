/**
 * Turns a stored region into a label in the reader's language, from a fixed table of provinces,
 * cities and districts. The table is written as "id|zh|en" lines, which are parsed once when the
 * module loads. For a label the stored text is searched in the table, and the names found are
 * joined in the order and with the separator of the language. Text that matches no district passes
 * through untouched.
 */
interface Place {
  id: string;
  zh: string;
  en: string;
}
interface City extends Place {
  districts: Place[];
}
interface Province extends Place {
  cities: City[];
}

/**
 * The parts are told apart by position alone, so a line needs all three and no bar within a name.
 */
const place = (line: string): Place => {
  const [id, zh, en] = line.split('|');
  return { id, zh, en };
};
const city = (line: string, ...districts: string[]): City => ({
  ...place(line),
  districts: districts.map(place),
});
const province = (line: string, ...cities: City[]): Province => ({ ...place(line), cities });

/**
 * The order matters beyond display: `findRegion` gives positions in these lists as its rows.
 */
export const REGION_TABLE: Province[] = [
  province(
    'shanghai|上海市|Shanghai',
    city(
      'shanghai|上海市|Shanghai',
      'huangpu|黄浦区|Huangpu',
      'pudong|浦东新区|Pudong',
      'xuhui|徐汇区|Xuhui',
    ),
  ),
  province(
    'beijing|北京市|Beijing',
    city(
      'beijing|北京市|Beijing',
      'dongcheng|东城区|Dongcheng',
      'chaoyang|朝阳区|Chaoyang',
      'haidian|海淀区|Haidian',
    ),
  ),
  province(
    'guangdong|广东省|Guangdong',
    city(
      'guangzhou|广州市|Guangzhou',
      'tianhe|天河区|Tianhe',
      'yuexiu|越秀区|Yuexiu',
      'haizhu|海珠区|Haizhu',
    ),
    city(
      'shenzhen|深圳市|Shenzhen',
      'nanshan|南山区|Nanshan',
      'futian|福田区|Futian',
      "baoan|宝安区|Bao'an",
    ),
  ),
  province(
    'zhejiang|浙江省|Zhejiang',
    city(
      'hangzhou|杭州市|Hangzhou',
      'xihu|西湖区|Xihu',
      'shangcheng|上城区|Shangcheng',
      'binjiang|滨江区|Binjiang',
    ),
    city(
      'ningbo|宁波市|Ningbo',
      'haishu|海曙区|Haishu',
      'yinzhou|鄞州区|Yinzhou',
      'jiangbei|江北区|Jiangbei',
    ),
  ),
  province(
    'jiangsu|江苏省|Jiangsu',
    city(
      'nanjing|南京市|Nanjing',
      'xuanwu|玄武区|Xuanwu',
      'qinhuai|秦淮区|Qinhuai',
      'gulou|鼓楼区|Gulou',
    ),
    city(
      'suzhou|苏州市|Suzhou',
      'gusu|姑苏区|Gusu',
      'sip|工业园区|Industrial Park',
      'wuzhong|吴中区|Wuzhong',
    ),
  ),
  province(
    'sichuan|四川省|Sichuan',
    city(
      'chengdu|成都市|Chengdu',
      'jinjiang|锦江区|Jinjiang',
      'wuhou|武侯区|Wuhou',
      'gaoxin|高新区|Gaoxin',
    ),
    city(
      'mianyang|绵阳市|Mianyang',
      'fucheng|涪城区|Fucheng',
      'youxian|游仙区|Youxian',
      'anzhou|安州区|Anzhou',
    ),
  ),
];

/**
 * No language at all counts as Chinese.
 */
export const isChineseLanguage = (language = '') => !language || language.startsWith('zh');

export const regionIdPath = (...places: Place[]) => places.map(({ id }) => id).join('/');

/** The places that a stored region names, from the province down, with their rows in the lists. */
export function findRegion(value = '') {
  const text = value.trim();
  for (const [row, state] of REGION_TABLE.entries()) {
    for (const [cityRow, town] of state.cities.entries()) {
      for (const [districtRow, district] of town.districts.entries()) {
        const places = [state, town, district];
        // Both stored forms are accepted: "guangdong/shenzhen/nanshan" and "广东省 深圳市 南山区". Only a
        // full path of three matches, so a province alone or an empty text finds nothing.
        if ([regionIdPath(...places), places.map(({ zh }) => zh).join(' ')].includes(text)) {
          return { places, rows: [row, cityRow, districtRow] };
        }
      }
    }
  }
}

/** A stored region in the reader's language. Somebody's own words stay as they are. */
export function formatRegionLabel(value = '', language = ''): string {
  const found = findRegion(value);
  if (!found) return value;
  const isChinese = isChineseLanguage(language);
  const places = isChinese ? found.places : found.places.toReversed();
  // The set drops repeats and keeps the order. Shanghai is province and city at once, so Pudong,
  // Shanghai, Shanghai reads "Pudong, Shanghai".
  const names = new Set(places.map((known) => (isChinese ? known.zh : known.en)));
  return [...names].join(isChinese ? ' ' : ', ');
}
