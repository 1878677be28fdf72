import { anyOf } from '#rules/phrases'

/** One of the first list, and one of the second within so many characters of the same sentence. */
function near(first: string, second: string, most: number): RegExp {
  return new RegExp(`${anyOf(first).source}[^.\\n]{0,${most}}?${anyOf(second).source}`)
}

const noCommand = new Set('js json md html css txt com net org io fr co uk ai app dev me my id zip www'.split(' '))

/** The commands that a description names with a dot before them, as bots have them: ".help". */
export function specCommandsOf(spec: string): string[] {
  const names = Array.from(spec.matchAll(/(?<![\w./-])\.([a-z][a-z\d]{1,30})\b/gi), ([, name]) => name!.toLowerCase())
  return [...new Set(names)].filter((name) => !noCommand.has(name) && !/^v\d+$/.test(name)).slice(0, 24)
}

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

const strongPrint = [/\bno files?\b|\bnot in a file\b/, near('paste, copy', 'here', 40)]
const printPhrases = anyOf(
  `as plain, as a plain, plain code, plain codes, plain text, in chat, in the chat, content of, contents of, paste it, paste them,
  paste code, paste codes, paste the code, paste the codes`,
)
const showsCode = near('show, give, print, paste, copy', 'content, contents, code, codes', 30)
const changesFirst = /^(?:fix|change|update|modify|edit|add|remove|delete|replace|rewrite|convert)\b/

/** The text of a file is to stand in the chat, and not to come as a file. */
export function printAskOf47(text: string): boolean {
  const said = text.toLowerCase()
  if (strongPrint.some((pattern) => pattern.test(said))) return true
  return !changesFirst.test(said) && (printPhrases.test(said) || showsCode.test(said))
}
