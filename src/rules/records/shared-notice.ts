/** What others are told of a shared chat that doesn't hold all that was said. */
export function noticeOfShare(most: number, isCut: boolean, isShortened: boolean, files: number): string {
  const left = [
    isCut && `only the last ${most} messages`,
    isShortened && 'long messages shortened',
    files > 0 && `${files} attached file(s) listed by name only, contents not included`,
  ].filter(Boolean)
  return left.length > 0 ? `${['Text-only excerpt', ...left].join(' — ')}.` : ''
}
