const oneFile = String.raw`(?<file>[\w./-]{0,120}\.(?:json|html|txt|mjs|css|js|ts|py|md|sh))(?![\w-])`
const makes = '(?:create|make|write|build|generate|code)'
/** Within so many characters, these words ask for the one file that they name. */
const oneFileAsks: readonly (readonly [most: number, pattern: RegExp])[] = [
  [Number.POSITIVE_INFINITY, new RegExp(String.raw`\b(?:just|only) (?:(?:an?|the) )?${oneFile}`, 'i')],
  [400, new RegExp(String.raw`(?<![\w./-])${oneFile} (?:an? )?version\b`, 'i')],
  [200, new RegExp(String.raw`\b${makes}\b[^.\n]{0,40}?(?<![\w./-])${oneFile} file\b`, 'i')],
  [200, new RegExp(String.raw`^\s*(?:create|make|write|build) (?:an? )?${oneFile}[\s.!]*$`, 'i')],
]
const namesFile = new RegExp(String.raw`(?<![\w./-])${oneFile}`, 'gi')

/** The file that a text asks for by name, where it wants that one and no project around it. */
export function singleFileAskOf(text: string): string | null {
  const clean = (path: string) => path.replace(/^\.\//, '')
  for (const [most, pattern] of oneFileAsks) {
    const file = text.length <= most && pattern.exec(text)?.groups?.file
    if (file) return clean(file)
  }
  if (text.length > 400 || !new RegExp(String.raw`^\s*${makes}\b`, 'i').test(text)) return null
  const named = new Set(Array.from(text.matchAll(namesFile), ([file]) => clean(file).toLowerCase()))
  return named.size === 1 ? [...named][0]! : null
}
