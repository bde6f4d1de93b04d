/** A small paper: one question that marks itself, and one for a teacher. */
export const QUESTIONS = [
  {
    type: 'choice',
    question: '水的化学式是',
    options: ['$H_2O$', '$CO_2$'],
    answer: '$H_2O$',
    points: 5,
  },
  {
    type: 'short',
    question: '为什么冰会浮在水面上？',
    options: [],
    answer: '冰的密度比水小',
    points: 10,
  },
];
