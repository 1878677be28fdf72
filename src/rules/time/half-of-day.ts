/** Newer browsers write “PM 6:30” in Korean, where everybody says “오후 6:30”. No other language has it in front. */
export const withHalfOfDay = (time: string): string =>
  time.replace(/(?<!\w)([AP])M (?=\d)/g, (_, half) => (half === 'A' ? '오전 ' : '오후 '))
