/** The English table: the reference for every other language. */
export const en = {
  S: {
    Accept: 'Accept',
    Cancel: 'Cancel',
    EULATitle: 'License',
  },
  Alphabet: [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'],
  DaysAbbrev: ['S', 'M', 'T', 'W', 'T', 'F', 'S'],
  DaysFull: ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'],
  DaysShort: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  MonthsFull: [
    'January',
    'February',
    'March',
    'April',
    'May',
    'June',
    'July',
    'August',
    'September',
    'October',
    'November',
    'December',
  ],
  MonthsShort: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'],
  ShortAlphabet: [...'ACEGIKMOQSUW'],
};
