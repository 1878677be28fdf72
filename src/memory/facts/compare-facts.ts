import { anyOf } from '#rules/phrases'
import { redactSecrets } from '#rules/safety/redact'
import { struck } from '#rules/safety/struck'
import { secretsIn } from '#rules/safety/told-secrets'
import { holdsSecret as holdsKey } from '#tools/guard/secrets'

/** Words that say nothing about what a sentence is about. */
const common = new Set(
  `about all also and any are back been being bit but can could does even for from get got had has have here into its
  just know like lot made make many more most much not one other our over really said say says see should some still
  stuff take than that the their them then there they thing things think this two under very was way were what when
  where which who whom will with would you your yours`.split(/\s+/),
)

/** What two texts are compared by, throughout the memory: their telling words. */
export function factTokens(text: string): Set<string> {
  const words = text.toLowerCase().match(/[a-z0-9]{3,}/g) ?? []
  return new Set(words.filter((word) => !common.has(word)))
}

/** Every learnt sentence begins "The user" in some language, so that word tells nothing. */
export function contentWords(text: string): Set<string> {
  const words = factTokens(text)
  for (const word of ['user', 'nutzer', 'nutzerin', 'usuario', 'usuaria']) words.delete(word)
  return words
}

/** How many words of the first set are in the second. Give the smaller one first. */
export function shared(words: ReadonlySet<string>, others: ReadonlySet<string>): number {
  let count = 0
  for (const word of words) if (others.has(word)) count += 1
  return count
}

/** What may cost somebody's health when it is missing. */
const vital =
  /aller[gj]|alerg|intoll?eran|anaphyla|unvertr|vertr[aä]gt? kein|la(?:[ck]|tt)os|gluten|asthma|asma|c(?:o)?eliac|zöliak|cel[ií]ac|diabet|epilep|penicillin|penicilin|medicat|medikament|medicaci|médicament|medicament|pacemaker|pregnan|schwanger|embaraza|enceinte|incinta|grávida|gravida|过敏|過敏|糖尿病|哮喘|怀孕|アレルギー|알레르기/i

export function isVital(text: string): boolean {
  return vital.test(text) || vital.test(text.normalize('NFKD').replace(/\p{M}/gu, ''))
}

/**
 * "Remember something for me" and "… these rules for our project" are orders without their thing, "my number there" says not where, and "the
 * number in my cv.txt" not which.
 */
export const isOpenThing = (text: string): boolean => {
  const thing = text.trim()
  return [something, theseFor, elsewhere, inFile, ofOwner].some((one) => one.test(thing))
}
const inFile = /\S\.(?:csv|docx?|eml|html?|ics|jpe?g|md|odt|pdf|png|pptx?|rtf|txt|vcf|xlsx?)[\s.!]*$/i
/** "Mine", "Mia's and Tom's" */
const ofOwner =
  /^(?:mine|yours|hers|theirs|meine[rs]?|l[ae] m[íi][oa]|l[ae] mien(?:ne)?|l[ao] mi[oa]|\p{L}+['’]s(?: and \p{L}+['’]s)?)[\s.!]*$/iu
const something =
  /^(?:(?:some)?things?|something|anything|stuff|a (?:thing|few things)|etwas|was|algo|una cosa|quelque chose|qualcosa|alguma coisa)(?:\s+(?:for (?:me|later)|important|für mich|wichtiges|(?:para|por) mí|importante|important|pour moi|per me|para mim))*\W*$/i
const theseFor =
  /^(?:(?:th(?:is|ese|ose)|diese[ns]?|est[aeo]s?|ce(?:s|t|tte)?|quest[aeio]) [\p{L}-]+ )?(?:for|about|from|für|aus|para|pour|per)(?: [\p{L}-]+){1,3}[\s.!]*$/iu
const elsewhere = /(?<!\p{L})(?:there(?![’']s| (?:is|are|was|were|will)(?!\p{L}))|dort|allí|là-bas|laggiù)(?!\p{L})/iu

/** "My dog is called Rex" and "The user's dog is called Rex." say the same. */
export function sameFact(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase() || (bare(one) !== '' && bare(one) === bare(other))
}

const framing = anyOf("the user's, the user, user's, user, my, a, an, the", 'gi')

function bare(text: string): string {
  return folded(text.replace(framing, ' '))
}

export function words(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
}

/** Letters and digits alone, so that a quotation is found whatever became of its case, accents and punctuation. */
export function folded(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/[^\p{L}\p{N}]+/gu, '')
    .toLowerCase()
}

const quotations =
  /```[\s\S]*?(?:```|$)|`[^`\n]{0,200}`|"[^"\n]{0,200}"|“[^”\n]{0,200}”|„[^“”\n]{0,200}[“”]|«[^»\n]{0,200}»|(?<![\w'])'[^\n]{0,200}?'(?!\w)/g

/** "Correct this for my pupil: My name is Pedro": what follows the colon is material, and its "I" is somebody else. */
const material = new RegExp(
  `${
    anyOf(
      `translate, translation, correct, proofread, rewrite, rephrase, summarise, summarize, lyrics, song, poem, quote, write,
      draft, übersetze, übersetz, korrigiere, korrigier, schreibe, schreib, formuliere, verfasse, traduce, corrige, escribe,
      redacta, reescribe, canción, traduis, écris`,
    ).source
  }(?:\\s[^:.!?\\n]{1,120})?:[\\s\\S]*`,
  'i',
)

/** Without quotations, code and texts to work on: they are the words of somebody else. */
export function ownWords(text: string): string {
  return plain(text).replace(quotations, '""').replace(material, '""')
}

const english = anyOf(
  'the, is, are, am, i, my, of, and, with, what, how, give, write, show, explain, make, tell, find, thanks, thank you',
  'i',
)

export function seemsEnglish(text: string): boolean {
  return english.test(text)
}

/** For finding phrases: phones write curly apostrophes. */
export function plain(text: string): string {
  return text.trim().replaceAll('’', "'")
}

const cards = /(?<!\d)(?:[2-6]\d{3}(?:[ -]?\d{4}){3}|3[47]\d{2}[ -]?\d{6}[ -]?\d{5})(?!\d)/g

/** As cards are numbered, with a check digit that is right. */
function holdsCard(text: string): boolean {
  return Array.from(text.matchAll(cards), ([found]) => found.replace(/\D/g, '')).some((digits) => {
    const doubled = (digit: number) => (digit > 4 ? digit * 2 - 9 : digit * 2)
    const values = [...digits]
      .reverse()
      .map((digit, place) => (place % 2 === 0 ? Number(digit) : doubled(Number(digit))))
    return values.reduce((sum, value) => sum + value, 0) % 10 === 0
  })
}

/** What is remembered goes to every model, which is no place for a key or a password. */
export function holdsSecret(text: string): boolean {
  const before = judged.get(text)
  if (before !== undefined) return before
  const isOne = looksSecret(text)
  if (judged.size >= mostJudged) judged.clear()
  judged.set(text, isOne)
  return isOne
}

/** Each turn asks it of all that is remembered. */
const judged = new Map<string, boolean>()
const mostJudged = 1000

function looksSecret(text: string): boolean {
  return (
    text.includes(struck) ||
    secretsIn(text).length > 0 ||
    holdsCard(text) ||
    redactSecrets(text) !== text ||
    holdsKey(text)
  )
}
