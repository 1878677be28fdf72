// Which files count as text differs on purpose from place to place, so each list has a name of its own.

const shownAsText =
  /\.(?:txt|md|json|csv|js|ts|jsx|tsx|html|css|xml|py|sh|log|yml|yaml|php|java|c|cpp|h|go|rs|rb|sql)$/i

/** The preview shows the file as text. */
export function isTextFileName(name: string): boolean {
  return shownAsText.test(name)
}
