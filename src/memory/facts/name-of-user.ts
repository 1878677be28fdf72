import { ownWords } from '#memory/facts/compare-facts'
import { anyOf } from '#rules/phrases'

/** A name that a message gives its writer, and whether the words before it name people only: "I am" goes before moods too. */
export interface Name {
  text: string
  isCertain: boolean
}

/** "Have you seen My Name Is Earl?" introduces nobody: nothing but these may stand before an introduction. */
const opening = `^[¡¿\\s]*(?:(?:${
  anyOf(
    `hi, hello, hey, hi there, hello there, good morning, good afternoon, good evening, good day, greetings, vexora, and, well, so,
    oh, no, sorry, actually, correction, wait, please, just, you can, you may, i said, i told you, remember that, by the way,
    btw, nice to meet you, hallo, guten tag, guten morgen, guten abend, moin, servus, grüß gott, nein, übrigens, bitte, du kannst mich,
    hola, buenas, buenos días, buenas tardes, buenas noches, no, perdón, por favor, puedes, encantado, encantada`,
  ).source
})[\\s.,;:!¡–—-]+)*`
const clauseEnds = `(?=\\s*(?:[.,;:!?()\\n–—]|$)|\\s+(?:and|but|by the way|und|aber|y|e|pero)\\s)`
const name = `(\\p{L}[\\p{L}\\p{M}\\p{N}'-]*(?:[\\t ]+\\p{L}[\\p{L}\\p{M}\\p{N}'-]*){0,2})`
const introduction = (leads: string) =>
  new RegExp(`${opening}(?:${leads})\\s+(?:(?:please|bitte|por favor)\\s+)?${name}${clauseEnds}`, 'iu')

const certain = introduction(
  "my name is|my name's|i'm called|i am called|call me|mein name ist|ich hei(?:ß|ss)e|nenn(?:e|t)? mich|me llamo|mi nombre es|ll[aá]mame",
)
/** A plan or a mood can follow as well, also a whole sentence: "I am Sam and I like tea" says too little. */
const uncertain = introduction("i am|i'm")

/** Whoever laughs about it has a name already, if one is known. */
const laughing = /(?:^|\s)(?:lol|lmao|rofl|jk|xd|ha(?:ha)+h?|he(?:he)+|ja(?:ja)+|mdr)(?![\p{L}\p{N}])|[😂🤣😜]/giu

export function nameIn(message: string): Name | null {
  const said = ownWords(message)
  const own = said.replace(laughing, '')
  for (const [lead, isCertain] of [
    [certain, true],
    [uncertain, false],
  ] as const) {
    const text = lead.exec(own)?.[1]
    if (!text || !isNameShaped20(text) || noName.test(text)) continue
    if (isCertain || (!isPeople.test(text) && isWritten(text))) return { text, isCertain: isCertain && own === said }
  }
  return null
}

const isWritten = (text: string) => text.split(/\s+/).every((word) => /^\p{Lu}(?!\p{Lu}+$)/u.test(word))

/** They follow "call me" and "my name is" as often as a name does. */
const noName = new RegExp(
  `^${
    anyOf(
      `a, an, the, not, no, back, maybe, when, whenever, if, as, asap, soon, again, anytime, that, this, what, whatever,
      crazy, stupid, old, old-fashioned, paranoid, lazy, weird, wrong, misspelled, misspelt, missing, banned, taken, hard,
      too, very, spelled, spelt, pronounced, monday, tuesday, wednesday, thursday, friday, saturday, sunday, nicht, falsch,
      auch, muy, mal`,
    ).source
  }`,
  'i',
)
/** "I'm French" and "I'm Vegan" are written like "I'm Frank". */
const isPeople = anyOf(
  `african, american, arab, argentinian, asian, australian, austrian, belgian, black, brazilian, british, buddhist,
  canadian, catholic, chilean, chinese, colombian, croatian, cuban, czech, danish, dutch, egyptian, english, ethiopian,
  european, finnish, french, german, ghanaian, greek, hindu, hungarian, indian, indonesian, iranian, irish, israeli,
  italian, jamaican, japanese, jewish, kenyan, korean, latina, latino, mexican, moroccan, muslim, nigerian, norwegian,
  pakistani, peruvian, polish, portuguese, protestant, romanian, russian, scottish, serbian, spanish, swedish, swiss,
  tanzanian, thai, turkish, ugandan, ukrainian, vietnamese, welsh, vegan, vegetarian, gay, lesbian, bisexual, trans,
  pregnant, diabetic, autistic, single, married, divorced, widowed, retired, unemployed, done, lost, back, ready, fine,
  happy, tired, sad, busy, glad, sorry, hungry, bored, sick, ill, new, good, ok, okay, here, sure`,
  'i',
)

const joining = anyOf('to, with, for, at, on, in, of, from, about, and, but, so', 'i')
const whenOrWhere = anyOf('today, tomorrow, yesterday, tonight, now, later, here, there', 'i')

export function isNameShaped20(capture: string): boolean {
  const name = trimmed(capture)
  const words = name.split(/\s+/)
  if (!name || words.length > 3 || joining.test(name) || whenOrWhere.test(name)) return false
  return words.length === 1 || !words.some((word) => /ing$/i.test(word))
}

function trimmed(capture: string): string {
  return capture.trim().replace(/[.,!?]+$/, '')
}

const namePiece = /(?<=^|[;\n]\s*)name:\s*([^;\n]*)/i

export function nameOf(identity: string): string {
  return namePiece.exec(identity)?.[1]?.trim() ?? ''
}

export function withoutName(identity: string): string {
  return identity.replace(namePiece, '').replace(/^[;\s]+/, '')
}

/** How a model writes it, in the language of the message. "… is called Marisol and wants to be called Mari" tells more than a name. */
export const saysName =
  /^(?:The user(?:'s (?:first |full )?name is| is (?:called|named))|(?:Der |Die )?Nutzer(?:in)? hei(?:ß|ss)t|(?:El |La )?[Uu]suari[oa] se llama|用户(?:的?名字(?:是|叫)|叫)) ?(?!.* (?:and|und|y|but|aber|pero) )(\p{L}[\p{L}\p{M}' -]{0,40})$/u

/** The rest of the identity is what the user wrote there. */
export function withName(identity: string, { text, isCertain }: Name): string {
  const piece = `Name: ${text}`
  if (!identity.trim()) return piece
  if (!isCertain) return identity
  return namePiece.test(identity) ? identity.replace(namePiece, () => piece) : `${piece}; ${identity}`
}
