import type { Block } from '#documents/pdf/blocks'

/** How a letter ends, as a line of its own. In French that may be a whole sentence. */
const farewell =
  /^(?:(?:with |mit )?(?:\p{L}+ ){0,2}(?:regards|best wishes|gr(?:ü|ue)(?:ß|ss)en?|gru(?:ß|ss))(?: aus \p{L}+)?|yours(?: \p{L}+)?|(?:sincerely|faithfully|truly|respectfully)(?: yours)?|best wishes|hochachtungsvoll|(?:\p{L}+ ){0,3}(?:saludos?(?: cordial(?:es)?)?|saluti|cumprimentos|groet(?:en)?|cordialement|cordialmente|atentamente|atenciosamente|respeitosamente)|.{0,200} salutations(?: \p{L}+)?)\s*[,.!]?$/iu
const longestName = 60
const room = '\n\n\n\n'

type Text = Extract<Block, { kind: 'text' }>
const isPlain = (block?: Block): block is Text =>
  block?.kind === 'text' && !block.level && !block.marker && block.indent === 0
const saidIn = ({ spans }: Text) => spans.map(({ text }) => text).join('')
const isName = (line: string) =>
  line.length < longestName && /^[\p{Lu}\p{Lo}[]/u.test(line) && !/_{3}|[:.?!]$/.test(line) && !farewell.test(line)

/** On paper, a letter is signed by hand between its last words and the name below them. */
export function withRoomToSign(blocks: readonly Block[]): Block[] {
  const all: Block[] = []
  for (const block of blocks) {
    const last = all.at(-1)
    const name = isPlain(block) ? saidIn(block).trim() : ''
    const [end = '', below = ''] = name.split('\n')
    if (isPlain(block) && isPlain(last) && farewell.test(saidIn(last).trim()) && isName(end))
      all.splice(-1, 1, { ...last, spans: [...last.spans, { text: room }, ...block.spans] })
    else if (isPlain(block) && farewell.test(end.trim()) && isName(below.trim()))
      all.push({ ...block, spans: apart(block) })
    else all.push(block)
  }
  return all
}

/** The first break becomes the room. */
function apart({ spans }: Text): Text['spans'] {
  const at = spans.findIndex(({ text }) => text.includes('\n'))
  return spans.map((span, place) => (place === at ? { ...span, text: span.text.replace(/\s*\n\s*/, room) } : span))
}
