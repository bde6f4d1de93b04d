export const demoSchool = {
  id: 'yunshan',
  name: '云杉实验中学',
  campus: { id: 'yunshan-east', name: '东校区' },
};

export const demoClass = {
  id: 'yunshan-8-3',
  name: '八年级（3）班',
  grade: '八年级',
  campus_id: demoSchool.campus.id,
};
