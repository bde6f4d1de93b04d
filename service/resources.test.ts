/*
 * Uploads files through the service's own routes and checks what text is read out of them, who
 * gets their bytes and with which headers, and when a file is removed. The Office samples are
 * zipped by archive from short XML strings, so a case shows just the markup it is about. Upload
 * yields an id, process follows its status stream to the end, and the frame before the closing
 * mark carries the result. The tests share one service and one signed-in student, except the last,
 * which moves the clock and starts a service of its own.
 */
import { randomUUID } from 'node:crypto';
import { crc32, deflateRawSync } from 'node:zlib';
import { utils, write } from '@e965/xlsx';
import { expect, onTestFinished, test, vi } from 'vitest';
import { now } from './base/http.ts';
import { API, startService } from './testService.ts';

// Built before anybody is connected: it takes seconds on a busy machine.
const office = 'http://schemas.openxmlformats.org';
/**
 * The spread comes first, so the two parts written here win over an entry of the same name. Since
 * archive is a hoisted function declaration, this constant and the next can use it before its
 * place in the file.
 */
const word = (body: string, others = {}) =>
  archive({
    ...others,
    '_rels/.rels': `<Relationships xmlns="${office}/package/2006/relationships"><Relationship Id="r" Type="${office}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document xmlns:w="${office}/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  });
/**
 * One paragraph is 34 bytes, so the XML unpacks to 102 million bytes, while deflate packs the
 * endless repetition into less than a mebibyte.
 */
const bomb = word('<w:p><w:r><w:t>!</w:t></w:r></w:p>'.repeat(3_000_000));

const service = await startService();
const token = await service.signIn('student');
const student = service.as(token);

/**
 * The metadata travels as a JSON string beside the file. The service is expected to merge it with
 * what it finds out itself, so kind ends up next to name and size in meta.
 */
async function upload(file: File) {
  const form = new FormData();
  form.set('file', file);
  form.set('metadata', JSON.stringify({ kind: 'homework' }));
  return student.read<{ id: string; data: object }>('POST', '/resources/?', form);
}

/**
 * The text is complete only when the service ends the stream, so awaiting this also waits for the
 * reading of the file. Blank lines between events are dropped. Within this module the name hides
 * Node's global process.
 */
const process = async (id: string) => {
  const response = await student.send('GET', `/resources/${id}/process/status?stream=true`);
  return (await response.text()).split('\n').filter(Boolean);
};

test('a file is read while its status is followed', async () => {
  // "你好", as older Chinese programs save it.
  const file = new File([new Uint8Array([0xc4, 0xe3, 0xba, 0xc3])], '作业.txt');
  const { id } = await upload(file);

  const lines = await process(id);
  expect(lines[0]).toBe('data: {"status":"pending"}');
  expect(lines.at(-1)).toBe('data: [DONE]');
  // The size counts the four stored bytes, two for each character, and not the length of the text
  // read from them.
  expect(await student.read('GET', `/resources/${id}`)).toMatchObject({
    filename: '作业.txt',
    meta: { name: '作业.txt', size: 4, kind: 'homework' },
    data: { status: 'completed', content: '你好' },
  });
});

/**
 * Months of a Date count from 0, so 8 is September and the expected text says 2026-09-11. The date
 * makes the second row one cell longer than the headings, which is why their line is expected to
 * end in a comma.
 */
const SHEET = utils.book_new(
  utils.aoa_to_sheet([
    ['姓名', '分数'],
    ['李子墨', 84, new Date(2026, 8, 11)],
  ]),
  '成绩',
);

/**
 * Without texts this gives a sheet with one empty row. The case of two classes uses it to check
 * that such a sheet adds neither its name nor a line.
 */
const sheetOf = (...row: string[]) => utils.aoa_to_sheet([row]);

/**
 * The tag is the namespace prefix, a on a slide and w in a document; the nesting of cell,
 * paragraph, run and text is the same in both. Texts go in as they are, so the caller has to
 * escape a less-than sign.
 */
const cells = (tag: string, ...texts: string[]) =>
  texts
    .map(
      (text) =>
        `<${tag}:tc><${tag}:p><${tag}:r><${tag}:t>${text}</${tag}:t></${tag}:r></${tag}:p></${tag}:tc>`,
    )
    .join('');
/**
 * The base stands in m:e and the exponent in m:sup. Slide and document share this formula, and
 * both must give it as TeX between dollar signs.
 */
const SQUARE =
  '<m:oMathPara><m:oMath><m:sSup><m:e><m:r><m:t>x</m:t></m:r></m:e><m:sup><m:r><m:t>2</m:t></m:r></m:sup></m:sSup><m:r><m:t>&lt;3</m:t></m:r></m:oMath></m:oMathPara>';
/**
 * Levels count from 0 in w:ilvl but from 1 in the text: %1 is the counter of level 0 and %2 that
 * of level 1.
 */
const level = (place: number, format: string, text: string) =>
  `<w:lvl w:ilvl="${place}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`;
/**
 * A paragraph names a w:num, which in turn points to a w:abstractNum. The ids are shifted by one,
 * list 1 using definition 0 and list 2 definition 1, so a reader that skips this step picks the
 * wrong format. In the expected text list 1 goes on from 2 to 3 across an item of list 2, while
 * its letters start again at A under each new number.
 */
const NUMBERS = `<w:numbering xmlns:w="${office}/wordprocessingml/2006/main"><w:abstractNum w:abstractNumId="0">${level(0, 'decimal', '%1．')}${level(1, 'upperLetter', '%2.')}</w:abstractNum><w:abstractNum w:abstractNumId="1">${level(0, 'chineseCounting', '%1、')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num><w:num w:numId="2"><w:abstractNumId w:val="1"/></w:num></w:numbering>`;
/** A paragraph that the program numbers itself. */
const item = (list: number, place: number, text: string) =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="${place}"/><w:numId w:val="${list}"/></w:numPr></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
/** A page with 10 and, smaller and higher, an 8. */
const POWER = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 595 842]>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>endobj
4 0 obj<</Length 52>>stream
BT /F 12 Tf 72 700 Td (10) Tj /F 8 Tf 5 Ts (8) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R/Size 6>>
%%EOF`;
/** A formula of an older program, which is a picture. */
const DRAWN = `<w:r><w:object><v:shape xmlns:v="urn:schemas-microsoft-com:vml"><v:imagedata xmlns:r="${office}/officeDocument/2006/relationships" r:id="p"/></v:shape></w:object></w:r>`;
/**
 * The id p is the one that DRAWN refers to. The archive holds no media/a.wmf, so the mark [图] has
 * to come from the reference alone.
 */
const PICTURES = {
  'word/_rels/document.xml.rels': `<Relationships xmlns="${office}/package/2006/relationships"><Relationship Id="p" Type="${office}/officeDocument/2006/relationships/image" Target="media/a.wmf"/></Relationships>`,
};
/**
 * The case of a power expects three outcomes: -8 turns into small raised characters, n+1 into a
 * TeX subscript, and 浮 stays as it is.
 */
const set = (place: string, text: string) =>
  `<w:r><w:rPr><w:vertAlign w:val="${place}"/></w:rPr><w:t>${text}</w:t></w:r>`;
const said = (text: string) => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`;

/** The second slide is shown first, and speaks of today. */
const SLIDES = archive({
  'ppt/presentation.xml': '<p:sldId id="9" r:id="b"/><p:sldId id="8" r:id="a"/>',
  'ppt/_rels/presentation.xml.rels':
    '<Relationship Id="a" Target="slides/slide1.xml"/><Relationship Target="/ppt/slides/slide2.xml" Id="b"/>',
  'ppt/slides/slide1.xml': `<a:tbl><a:tr>${cells('a', '条件', 'x &lt; 3')}</a:tr><a:tr>${cells('a', '黑暗', '不变蓝')}</a:tr></a:tbl>`,
  'ppt/slides/slide2.xml': `${said('光合作用')}<a:p><a:r><a:t>CO</a:t></a:r><a:r><a:rPr lang="zh-CN" baseline="-25000"/><a:t>2</a:t></a:r></a:p><a:p>${SQUARE}<a:fld type="datetime"><a:t>12/24</a:t></a:fld></a:p>`,
  'ppt/slides/_rels/slide2.xml.rels': `<Relationship Id="n" Type="${office}/notesSlide" Target="../notesSlides/notesSlide1.xml"/>`,
  'ppt/notesSlides/notesSlide1.xml': said('先做实验。'),
});

// A row holds a title, a file name, the content and the fields that the last frame must have;
// further fields are ignored. In the presentation the order of the p:sldId entries decides, so b,
// which leads to slide2.xml, becomes page 1 with its notes at the end. The 12/24 of its date field
// must not appear, and a form feed parts the pages.
test.each([
  [
    'a presentation',
    '光合作用.pptx',
    SLIDES,
    {
      content:
        '第 1 页：光合作用\nCO₂\n$x^2<3$\n备注：先做实验。\n\f第 2 页：条件 | x < 3\n黑暗 | 不变蓝',
    },
  ],
  [
    'a table in a document',
    '成绩.docx',
    word(
      `<w:tbl><w:tr>${cells('w', '姓名', '分数')}</w:tr><w:tr>${cells('w', '李子墨', '84')}</w:tr></w:tbl>`,
    ),
    { content: '姓名 | 分数\n李子墨 | 84\n\n' },
  ],
  [
    'a formula in a document',
    '练习.docx',
    word(`<w:p><w:r><w:t>解</w:t></w:r>${SQUARE}</w:p>`),
    { content: '解$x^2<3$\n\n' },
  ],
  [
    'the numbers that a document counts itself',
    '试卷.docx',
    word(
      item(2, 0, '选择题') +
        item(1, 0, '2+3=（ ）') +
        item(1, 1, '4') +
        item(1, 1, '5') +
        item(1, 0, '2×3=（ ）') +
        item(1, 1, '6') +
        item(2, 0, '填空题') +
        item(1, 0, '7-3='),
      { 'word/numbering.xml': NUMBERS },
    ),
    {
      content:
        '一、 选择题\n\n1． 2+3=（ ）\n\nA. 4\n\nB. 5\n\n2． 2×3=（ ）\n\nA. 6\n\n二、 填空题\n\n3． 7-3=\n\n',
    },
  ],
  [
    'a line to write on in a document',
    '练习.docx',
    word(
      `<w:p><w:r><w:t>水的密度是</w:t></w:r><w:r><w:rPr><w:u w:val="single"/></w:rPr><w:t xml:space="preserve">     </w:t></w:r><w:r><w:t>。</w:t></w:r></w:p>`,
    ),
    { content: '水的密度是_____。\n\n' },
  ],
  [
    'a power in a document',
    '练习.docx',
    word(
      `<w:p><w:r><w:t>10</w:t></w:r>${set('superscript', '-8')}<w:r><w:t>，a</w:t></w:r>${set('subscript', 'n+1')}<w:r><w:t>，F</w:t></w:r>${set('subscript', '浮')}</w:p>`,
    ),
    { content: '10⁻⁸，a$_{n+1}$，F浮\n\n' },
  ],
  [
    'a document with a formula that is a picture',
    '练习.docx',
    word(`<w:p><w:r><w:t>已知</w:t></w:r>${DRAWN}<w:r><w:t>，求 a</w:t></w:r></w:p>`, PICTURES),
    { content: '已知[图]，求 a\n\n' },
  ],
  [
    'a scanned document',
    '扫描.docx',
    word(`<w:p>${DRAWN}</w:p>`, PICTURES),
    { error: expect.stringContaining('没有能读取的文字') },
  ],
  ['a power in a PDF', '练习.pdf', POWER, { content: '10⁸' }],
  [
    'a document without a reader',
    '教案.doc',
    '\xd0\xcf',
    { status: 'failed', error: expect.stringMatching(/旧版 Word.*docx/) },
  ],
  [
    'an archive of another name',
    'lesson.unit',
    archive({ a: '' }),
    { error: expect.stringMatching(/（.unit）读不了/) },
  ],
  [
    'a page without words',
    'blank.html',
    ' \n',
    { error: expect.stringContaining('没有能读取的文字') },
  ],
  [
    'a spreadsheet',
    '成绩.xlsx',
    write(SHEET, { type: 'array' }),
    { content: '姓名,分数,\n李子墨,84,2026-09-11' },
  ],
  [
    'a spreadsheet of two classes',
    '各班.xlsx',
    write(
      {
        SheetNames: ['1班', '2班', '空'],
        Sheets: { '1班': sheetOf('李'), '2班': sheetOf('王'), 空: sheetOf() },
      },
      { type: 'array' },
    ),
    { content: '1班\n李\n\n2班\n王' },
  ],
  ['a film', 'film.mp4', 'ftyp', { status: 'completed' }],
  ['an empty file', 'empty.txt', '', { error: expect.stringContaining('空') }],
  ['a damaged document', 'torn.pdf', '%PDF-1.7', { error: expect.stringContaining('损坏') }],
])('%s is read as far as it can be', async (_kind, name, content, expected) => {
  const { id } = await upload(new File([content], name));
  // The last line is the closing [DONE], which is not JSON. The six characters cut from the others
  // are the prefix "data: ".
  const frames = (await process(id)).slice(0, -1).map((line) => JSON.parse(line.slice(6)));
  expect(frames.at(-1)).toMatchObject(expected);
});

// The same path is asked for by its owner, by somebody without a token and by another signed-in
// person. Only after the owner shares a chat that names the file does the request without a token
// succeed.
test('the bytes come back whole or in part, to those who may see them', async () => {
  const { id } = await upload(new File(['0123456789'], 'digits.html', { type: 'text/html' }));
  const path = `/resources/${id}/content`;

  const whole = await student.send('GET', path);
  expect(await whole.text()).toBe('0123456789');
  expect(whole.headers.get('content-security-policy')).toBe('sandbox');
  // A range with no start counts from the end, so -3 of these ten bytes is 789. The token is
  // written out as a header here because Range has to travel with it.
  const parts = service.as({ Authorization: `Bearer ${token}`, Range: 'bytes=-3' });
  const part = await parts.send('GET', path);
  expect([part.status, await part.text()]).toEqual([206, '789']);

  expect((await service.as('').send('GET', path)).status).toBe(401);
  const teacher = service.as(await service.signIn('teacher'));
  // A 404 instead of a 403 does not confirm that the file exists.
  expect((await teacher.send('GET', path)).status).toBe(404);

  const chat = { title: 'Digits', history: { picture: `${API}${path}` } };
  const row = await student.read('POST', '/conversations/new', { chat });
  await student.read('POST', `/conversations/${row.id}/share`);
  expect((await service.as('').send('GET', path)).status).toBe(200);
});

// The second value is the policy expected for the file. Markup, a list of types and an unknown
// type are sandboxed; for plain text, PDF and PNG the header is absent, which headers.get reports
// as null.
test.each([
  ['text/html', 'sandbox'],
  ['text/xsl', 'sandbox'],
  ['application/xhtml+xml', 'sandbox'],
  ['image/svg+xml', 'sandbox'],
  ['multipart/x-mixed-replace', 'sandbox'],
  ['image/png, text/html', 'sandbox'],
  ['x/y', 'sandbox'],
  ['text/plain', null],
  ['application/pdf', null],
  ['image/png', null],
])('a file and a picture that say they are %s act as no page of ours', async (type, policy) => {
  const { id } = await upload(new File(['<script>'], 'note', { type }));
  const file = await student.send('GET', `/resources/${id}/content`);
  expect(file.headers.get('content-security-policy')).toBe(policy);

  const form = new FormData();
  form.set('file', new File(['<script>'], 'me.png', { type: 'image/png' }));
  await student.read('POST', '/people/me/avatar', form);
  const { id: person, profile_image_url } = await student.read('GET', '/people/me');
  // The address of the avatar carries its type percent-encoded. Swapping that part makes it claim
  // the type under test, as text%2Fhtml for text/html, and the profile is then saved with the
  // changed address.
  const address = `${profile_image_url}`.replace('image%2Fpng', encodeURIComponent(type));
  await student.read('POST', '/identity/profile', { profile_image_url: address });
  const picture = await student.send('GET', `/people/${person}/profile/image`);
  // The expected pair does not depend on the row, not even for image/png, where the replacement
  // leaves the address unchanged.
  expect([
    picture.headers.get('content-type'),
    picture.headers.get('content-security-policy'),
  ]).toEqual(['image/svg+xml', 'sandbox']);
});

test('a small document that unpacks to more than the machine has ends nothing but its reading', async () => {
  expect(bomb.length).toBeLessThan(2 ** 20);

  const { id } = await upload(new File([bomb], 'essay.docx'));
  // Not awaited yet, so that the next request is sent while the document is being read and shows
  // that the service still answers.
  const reading = process(id);
  expect((await student.send('GET', '/identity/me')).status).toBe(200);
  expect((await reading).at(-2)).toContain('无法读取这个文件');
});

test('a file goes when nothing names it any more and no draft can wait for it', async () => {
  // The clock is faked before the service starts, so that an interval it sets can be driven by
  // hand. setTimeout stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { platform } = await startService();
  const { chatContents, contents, people, resources } = platform;
  // Writes bytes and record straight into the stores, past the upload route, so that the age can
  // be chosen.
  const add = (created_at: number) => {
    const id = randomUUID();
    const meta = { name: 'photo.png', size: 5, content_type: 'image/png' };
    const data = { status: 'completed' as const };
    contents.put(id, Buffer.from('Photo'));
    resources.put({ id, owner: '', filename: '', meta, data, created_at, updated_at: 0 });
    return { id, address: `/tarnis/platform/v2/resources/${id}/content` };
  };
  // Times are in seconds, so 0 lies decades back. Of these three old files, left is the one that
  // nothing will name.
  const [left, quoted, written] = [add(0), add(0), add(0)];
  const [sent, fresh] = [add(now() - 2 * 86_400), add(now() - 88 * 86_400)];
  // A file can be named in the text of a chat, percent-encoded inside the address of an avatar, or
  // among the raw bytes of a stored document. One file stands for each.
  chatContents.put({ id: 'chat', chat: { content: `![](${sent.address})` } });
  people.change('student', { avatar: `/preview?of=${encodeURIComponent(quoted.address)}` });
  // With latin1, \xff stays a single byte, which is not valid UTF-8, so the address has to be
  // found in binary data.
  contents.put('document:chat', Buffer.from(`\0\xff${written.address}`, 'latin1'));
  const kept = () => [left, sent, quoted, written, fresh].filter(({ id }) => contents.get(id));

  vi.advanceTimersByTime(60_000);
  await expect.poll(kept).toEqual([sent, quoted, written, fresh]);
  chatContents.delete('chat');
  // Twenty-five hours after its chat is deleted, sent must be gone, though it is only about three
  // days old. At some 89 days fresh is still kept: no chat ever named it, so a draft may be
  // waiting for it.
  vi.advanceTimersByTime(25 * 3_600_000);
  await expect.poll(kept).toEqual([quoted, written, fresh]);
  expect(resources.get(sent.id)).toBeUndefined();
});

/** A zip archive, as far as readers of documents look. */
function archive(files: Record<string, string>) {
  // A zip has the bodies first, each behind a local header, then the central directory collected
  // in list, then the end record.
  const bodies: Buffer[] = [];
  const list: Buffer[] = [];
  for (const [name, text] of Object.entries(files)) {
    const whole = Buffer.from(text);
    const packed = deflateRawSync(whole);
    // These 26 bytes are the same in a local header and in a directory entry. Fields left at 0
    // include flags, time and date.
    const about = Buffer.alloc(26);
    about.writeUInt16LE(8, 4);
    // The four values fill offsets 10, 14, 18 and 22. The last write also covers the length of the
    // extra field, leaving it 0. The length of the name is counted in characters, so names have to
    // be ASCII.
    for (const [index, value] of [
      crc32(whole),
      packed.length,
      whole.length,
      name.length,
    ].entries()) {
      about.writeUInt32LE(value, 10 + 4 * index);
    }
    const place = Buffer.alloc(14);
    // Must run before this entry's body is pushed: the length so far is where its local header
    // begins, 0 for the first file.
    place.writeUInt32LE(Buffer.concat(bodies).length, 10);
    // A directory entry has two more bytes than a local header before the shared part, the version
    // that made it.
    list.push(Buffer.from('PK\x01\x02\x14\0'), about, place, Buffer.from(name));
    bodies.push(Buffer.from('PK\x03\x04'), about, Buffer.from(name), packed);
  }
  const end = Buffer.alloc(18);
  const count = Object.keys(files).length;
  end.writeUInt16LE(count, 4);
  end.writeUInt16LE(count, 6);
  end.writeUInt32LE(Buffer.concat(list).length, 8);
  // The directory begins where the bodies end, so their total length is its offset.
  end.writeUInt32LE(Buffer.concat(bodies).length, 12);
  return Buffer.concat([...bodies, ...list, Buffer.from('PK\x05\x06'), end]);
}
