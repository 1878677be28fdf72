/** A line or a sentence of a contract. Without the number of its own clause, it is the same in an edition with one clause more. */
export interface Clause {
  /** As it stands there. */
  text: string
  /** “12”, “3.1” */
  number: string
  /** What it says, with a gap for each clause that it refers to. */
  says: string
  refersTo: readonly string[]
}

/** “Clause”, “§”, “Ziffer”, “art.” */
const named = String.raw`(?:§+|第|(?<!\p{L})(?:(?:art|sec|cl|abs|ziff|para|nr|no)\.|(?:claus|cláus|artic|artik|artíc|artig|secti|secci|sezio|seção|parag|pará|párr|absat|absä|ziffe|punkt|punto|nummer|apartad|alinea|comma)\p{L}*))\s*`
const count = String.raw`\d{1,3}(?:\.\d{1,3}){0,4}`
const numbered = new RegExp(String.raw`^\s*(${named}|\(|)(${count})([.):条]*)\s+(?=\S)`, 'iu')
/** “See clause 12”, “nach § 3 Abs. 2” */
const reference = new RegExp(String.raw`(${named})(${count})(?!\d)`, 'giu')

/**
 * “3. April” and “3 rooms” begin with a number too. Those of clauses count on: each follows the one before that is written alike, or is the first of
 * a new section.
 */
export function clausesOf(lines: readonly string[]): Clause[] {
  const last = new Map<string, string>()
  return lines.map((text) => {
    const [mark = '', before = '', found = '', behind = ''] = numbered.exec(text) ?? []
    const way = `${before.trim()}#${behind}`
    const isNumber = Boolean(before.trim() || behind || found.includes('.')) && follows(last.get(way), found)
    if (isNumber) last.set(way, found)
    const refersTo: string[] = []
    const says = (isNumber ? text.slice(mark.length) : text).replace(reference, (_, word: string, number: string) => {
      refersTo.push(number)
      return `${word}…`
    })
    return { text, number: isNumber ? found : '', says, refersTo }
  })
}

function follows(last: string | undefined, number: string): boolean {
  const own = Number(number.split('.').at(-1))
  return own === 1 || (last !== undefined && own === Number(last.split('.').at(-1)) + 1)
}
