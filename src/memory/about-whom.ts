import { folded } from '#memory/compare-facts'
import { anyOf } from '#rules/phrases'
import { kinNamed, living } from '#wishes/kin'
import { signsOf } from '#wishes/patterns'
import { said } from '#wishes/said'

/**
 * Small models take what is said of a friend, or what would only be, for a fact about the user. Only a clause whose subject
 * is "I" is one, or an answer or a correction that concerns the user. Whatever else holds is kept in the user's own words.
 */
export function asSaid(message: string, quote: string, fact: string, isOfUser: boolean = false): string {
  const { before, found, after } = placeOf(message, quote)
  const sentence = lastPart(before, ends) + found
  const lead = lastPart(before, pauses)
  const clause = lead + found
  // "Remind me to call my mum, she lives in Cádiz": the order is over before that.
  const ordered = goesOn.test(clause) ? sentence : pauses.test(found) ? lastPart(clause, pauses) : clause
  const isQuestion = /^[^.!?\n]*\?/.test(after)
  if (isStaged.test(sentence)) return ''
  // "Remind me to give Biscuit her drops (the cat)" tells who Biscuit is beside the order, as "call my sister Ana" does.
  const isAside = (/\(\p{L}/u.test(found) || isKinNamed(found)) && !isAboutUser(fact)
  if (!isAside && orders.some((order) => order.test(ordered))) return ''
  const isOpen = supposes.test(lead) || begins.test(sentence) || (isQuestion && asks.test(clause))
  if (isOpen && !holdsAnyway.test(found)) return ''
  if (!isAboutUser(fact) || isOfUser || firstPerson.test(found ? lastPart(lead, relative) + found : message))
    return fact
  if (ownThing.test(clause) || (found && isOfWriter(`${before}${found}`))) return fact
  // "…, she adores orchids": who that is stands before it.
  const whole = (sentence + after.split(pauses, 1)[0]!).replace(opening, '').trim()
  const [first, next] = said(whole).pieces
  return next && first?.marks.has('know') ? whole.slice(next.start) : whole
}

/** Behind "my brother Tom" stands what he is to be asked. */
function isKinNamed(found: string): boolean {
  const name = kinNamed(found)
  return name !== '' && found.trim().endsWith(name)
}

/**
 * "I'm a nurse, live in Leeds, got two kids": a clause without a subject has that of the clause before it, and where nobody
 * was named at all, its writer is meant: "allergic to penicillin btw".
 */
function isOfWriter(text: string): boolean {
  for (const [back, clause] of text.split(pauses).reverse().entries()) {
    // "Put oat milk on the list, gave up dairy": no list has given that up.
    const others = back === 0 && !beginsWithVerb.test(clause) ? otherSubject : somebodyElse
    const [own, other] = [clause.search(firstPerson), clause.search(others)]
    // "I have a friend who …", "Mein Freund, der …"
    if (/^\s*(?:der|die|das|wer)\s/i.test(clause) || /\s(?:who|whose|qui|che|quien|que)\s/i.test(clause)) return false
    if (own >= 0 || other >= 0) return other < 0 || (own >= 0 && own < other)
  }
  return true
}

/** "Got the vet at 5 tomorrow": the vet has nobody. */
const beginsWithVerb =
  /^\s*(?:(?:just|also|btw|and|still|und|noch)\s)?(?:got|have|having|need|seeing|meeting|hab|habe|muss|treffe?|krieg|kriege)\s/iu

/** Verbs that need no "I" beside them. */
const ownVerbs =
  'soy|tengo|estoy|vivo|trabajo|quiero|necesito|odio|sono|ho|abito|lavoro|sou|estou|tenho|moro|trabalho|jestem|mam|mieszkam|pracuję'

/** How models call the user, in the languages in which they write facts. Small ones copy the "I" of the message. */
export const userFirst: string =
  `^(?:the user|(?:(?:der|die|dem|den) )?nutzer(?:in)?|(?:(?:el|la|al|a la) )?usuari[oa]|l['’]utilisat(?:eur|rice)|l['’]utente|
[ou] (?:usuário|utilizador)|de gebruiker|użytkownik|kullanıcı|användaren|用户|ユーザー|사용자|
(?:i|ich|je|yo|io|eu|ik)(?![\\p{L}'’])|j['’]|(?=(?:${ownVerbs})\\s))`.replaceAll('\n', '')
const aboutUser = new RegExp(
  `${userFirst}(?:(?:'s|’s) (?:(?:first |full |last )?name|birthday|age|job|profession|home|house|flat|apartment|address)\\b|(?!['’]s|的))`,
  'iu',
)

/** "The user's sister lives in Porto" is about somebody else. */
export function isAboutUser(fact: string): boolean {
  return aboutUser.test(fact)
}

/**
 * Whom a fact is about, where that is somebody else than the user: "Anna" in "Anna's birthday is June 4" and "Anna hat am 4. Juni
 * Geburtstag", "sister" in "My sister is a vegetarian".
 */
export function ownerIn(fact: string): string {
  if (isAboutUser(fact)) return ''
  const owner = owners.map((pattern) => pattern.exec(fact)?.[1] ?? '').find(Boolean) ?? ''
  return firstPerson.test(owner) ? '' : owner
}

const ends = /[.!?\n]+/
const pauses = /[.!?,;:\n–—]+/
/** What is left of "Remember: …", and "No, …" */
const opening = /^[^\p{L}\p{N}]*(?:(?:no|nope|actually|nein|nee|doch|non|en fait|não|nie)\s?,\s*)?/iu
const lastPart = (text: string, border: RegExp) => text.split(border).at(-1)!

/** Where the quotation stands, whatever became of its case, accents and punctuation. Without one, a single sentence counts. */
function placeOf(message: string, quote: string): { before: string; found: string; after: string } {
  const signs = [...message]
  let read = ''
  const places: number[] = []
  for (const [place, sign] of signs.entries()) {
    const letters = folded(sign)
    read += letters
    for (let count = letters.length; count > 0; count -= 1) places.push(place)
  }
  const wanted = folded(quote)
  const start = wanted ? read.indexOf(wanted) : -1
  if (start < 0) {
    const whole = message.trim().replace(/[.!]+$/, '')
    return { before: '', found: pauses.test(whole) ? '' : whole, after: '' }
  }
  const [from, to] = [places[start]!, places[start + wanted.length - 1]! + 1]
  return {
    before: signs.slice(0, from).join(''),
    found: signs.slice(from, to).join(''),
    after: signs.slice(to).join(''),
  }
}

/** "What would you do if I were vegan?", "…, ob ich Vegetarier werden soll" */
const supposes = anyOf(
  `i wish, ich wünschte, ich hätte gern, magari, if, whether, wenn, ob, falls ich, falls wir, falls mein, falls meine, pasa si, pasaría si,
  pasaria si, pregunto si, ojalá, 如果, 假如`,
  'i',
)
/** "Imagine that I am a king", "Angenommen, ich hätte eine Million" */
const isStaged = new RegExp(
  `^[\\s¿¡]*${
    anyOf(`suppose, supposing, imagine, pretend, angenommen, stell dir vor, nehmen wir an, imagina, imagínate, supongamos, pongamos,
    you are now, you're now, act as, du bist jetzt, ab jetzt bist du, ahora eres, actúa`).source
  }`,
  'i',
)
/** "Should I become a vegetarian?", "Backe ich das mit Hefe?" */
const asks =
  /^[\s¿¡]*(?:(?:should|shall|can|could|may|might|must|would|will|do|did|am|was|have|had) i|\p{L}+ ich|(?:debo|debería|puedo|podría))(?!\p{L})/iu

/** "Can I run with my asthma?" leaves no doubt about the asthma. */
const holdsAnyway = /^(?:my|our|mein(?:e[nmrs]?)?|mis?|as an?|als|como|at|mit) \S+(?: \S+)?$/iu

/** The rest of an order may stand behind a comma: "Schreib ihr, dass ich komme". */
const goesOn = /^\s*(?:that|dass|que|in which|where|in dem|in der|donde|en el que|en la que)(?!\p{L})/iu

/** Among other words these say something else: "ahora si", and "Si chiama Birba" supposes nothing. */
const begins = new RegExp(
  `^[\\s¿¡]*(?!si (?:chiam|spos|trasfer|laure|occup|trov))(?:(?:and|but|so|what|und|aber|was|y|pero|qué|que)\\s+)*${anyOf('if, wenn, ob, si').source}`,
  'i',
)

const source = (words: string) => anyOf(words).source
const text = `poem, story, song, tale, novel, scene, sketch, toast, speech, letter, essay, gedicht, geschichte, lied, märchen, szene,
  rede, brief, poema, cuento, historia, canción, relato, carta, discurso`
const begun = '^\\s*(?:please |bitte |por favor,? )?'

/** Sentences whose "I" is to be done or told somebody today, or is a role, or is to be put into other words. */
const orders = [
  `${source('remind me, wake me, erinnere mich, erinner mich, weck mich, wecke mich')}(?!\\s+(?:that|dass)(?!\\w))`,
  `${source('recuérdame, recuerdame, despiértame, avísame, rappelle-moi')}(?!\\s+que(?!\\w))`,
  `${source(text)}[^.!?\\n]{0,60}?${source('in which, where, in dem, in der, en el que, en la que, donde')}`,
  `${begun}${source('translate, übersetze, übersetz, traduce, traduis, text, email, e-mail')} \\p{L}`,
  `${begun}${source('message, tell')} ${source('my, him, her, them, the')}[^.!?\\n]{0,60}?${source('that')}`,
  `${begun}${source('schreib, schreibe, sag, sage')} ${source('meiner, meinem, meinen, ihm, ihr, ihnen')}`,
  `${begun}${source('dile, diles, mándale, escríbele')}`,
].map((pattern) => new RegExp(pattern, 'iu'))

const wordOf = (words: string) => `(?<![\\p{L}'])(?:${words.replace(/\s+/g, '')})(?!\\p{L})`
const firstPerson = new RegExp(
  `${wordOf(
    `i|im|ive|me|myself|we|us|ich|mich|mir|wir|uns|yo|me|conmigo|nos|nosotr[oa]s|je|moi|nous|io|mi(?=\\s(?:piac|chiam))|eu|ik|wij|${ownVerbs}`,
  )}|(?<!\\p{L})j['’]|[我私僕俺咱]|나는|저는`,
  'iu',
)
/** "My birthday is on 3 May" is as good as "I", and "my brother's birthday" isn't. */
const ownThing = new RegExp(
  `${wordOf('my|mein(?:e[nmrs]?)?|mi|mon|ma|mio|mia|meu|minha')}\\s(?:(?:first|full|last|new)\\s)?${wordOf(
    `name|birthday|age|job|profession|home|address|flat|car|knees?|back|eyes|skin|geburtstag|beruf|adresse|wohnung|auto|knie|rücken|augen|haut|
    cumpleaños|trabajo|dirección|piso|coche|rodillas?|espalda|anniversaire|métier|adresse|appart|voiture|genoux?|dos|casa|macchina|ginocchi[oa]|schiena`,
  )}(?!['’]s)`,
  'iu',
)
/** The verbs of a third person. */
const ofThird = wordOf(
  `is|isn't|are|was|were|has|can|can't|cannot|could|will|won't|does|doesn't|lives|works|likes|loves|hates|wants|needs|eats|speaks|goes|
  said|says|told|called|ist|hat|kann|wohnt|lebt|arbeitet|mag|isst|will|heißt|hieß|sagt|vive|tiene|trabaja|es|está|odia|come|puede|
  habite|travaille|aime|est|peut|mange|abita|lavora|ha|è|può|mangia|mora|tem|trabalha|é|está`,
)
const livingInChinese = signsOf('kin')
const owners = [
  /(?<![\p{L}-])([\p{L}-]+)['’]s?\s/u,
  new RegExp(
    `^(?:my|our|the|(?:m|uns)ein\\p{L}*|unser\\p{L}*|der|die|das|mis?|el|la|mon|ma|mes|mi[oa]|il|meu|minha|[oa])\\s(${living})(?!\\p{L})`,
    'iu',
  ),
  new RegExp(`^(\\p{Lu}[\\p{L}-]+)\\s${ofThird}`, 'u'),
  /(?:birthday|geburtstag|cumpleaños|anniversaire|compleanno|aniversário|address|adresse|dirección)\s(?:of|von|de|di|do|da)\s(\p{Lu}[\p{L}-]+)/iu,
  new RegExp(`^(?:我的?)?(${livingInChinese})`, 'u'),
]

const someones = `(?:my|our|your|his|her|their|the|this|that|mein|unser|dein|sein|ihr|euer|der|die|das|dies|mi|mis|tu|su|nuestr|mon|ma|mes|ton|
  notre|son|sa|mia|mio|nostr|meu|minha)(?:e[nmrs]?|[oa]s?)?`
/** "Since the knee op" speaks of no knee that does something. */
const behind =
  '(?:since|after|with|for|from|under|at|in|on|near|seit|nach|mit|für|unter|im|desde|con|para|por|en|depuis|avec|pour|après|sous|da|dopo|per|sotto|com|sem|em)'
/** The Italian article is written like the French "he". */
const they = `s?he|they|it|it's|he's|she's|they're|er|sie|es|él|ella|ellos|ellas|ils|elles?|lui|lei|loro|el[ea]s?|
  il(?=\\s(?:est|était|a|va|ne|n|se|s|y|en|habite|aime|adore|mange|travaille|fait|peut|veut|joue)(?!\\p{L}))`
const subject = (noun: string) =>
  new RegExp(
    `${wordOf(`${they}|(?<!${behind}\\s)${someones}(?=\\s${noun})`)}|\\p{L}\\s(?:and\\s\\p{L}+\\s)?${ofThird}|的(?:${livingInChinese})|[他她它]`,
    'iu',
  )
/** "She", "my landlord", and whoever stands before the verb of a third person: "Dave is", "Dave hat". */
const otherSubject = subject('\\p{L}')
/** The same, and no thing. */
const somebodyElse = subject(`(?:${living})(?!\\p{L})`)
/** The subject is another one behind these. */
const relative = /(?<!\p{L})(?:who|whose|qui|che|quien|die|der|wer)(?!\p{L})/iu
