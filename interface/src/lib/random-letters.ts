/** For names that must differ, not for secrets. */
export const randomLetters = (count = 8) =>
  Math.random()
    .toString(36)
    .slice(2, 2 + count)
    .padEnd(count, '0')
