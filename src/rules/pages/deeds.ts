import { folded } from '#rules/asks/order-words'
import { type Binding, bindingOf } from '#rules/pages/binding-labels'
import { kindOf, type Sending } from '#rules/pages/sending'
import { cut, oneLine } from '#rules/text'

/**
 * Whether something that a page wants to send may change anything for good. It is judged by what is in it and by what
 * led to it, for the browser of the server and for the user's own. No model decides: it would have read the page.
 */

/** What the assistant has done in the page last, and all that it has typed for this task. */
export interface Press {
  /** "open" is an address that was gone to, "file" and "code" what the user lets the page have. */
  kind: 'press' | 'open' | 'file' | 'code'
  /** Empty as long as nothing was pressed. */
  label: string
  /** Since then it has only written something. */
  isTyping?: boolean
  /** The row or card around the control, as it reads. */
  around: string
  /** The same of the press before: "Yes" alone doesn't say what is to go. */
  before?: string
  filled: readonly (readonly [field: string, text: string])[]
  page: { url: string; text: string }
  /** The page has another address since then, though it is the same document. */
  hasLedOn?: boolean
  /** Too long ago for the label to say what is sent now. */
  isLate?: boolean
}

/**
 * A "deed" may change something for good, a "change" can be undone, a "look" only asks for something. "noise" is what pages
 * say whatever is pressed: they count visits and keep in touch.
 */
export interface Verdict {
  weight: 'deed' | 'change' | 'look' | 'noise'
  why: string
}

const all = (list: string) => new Set(list.trim().split(/\s+/))
/** How those who write sites name addresses and calls: English nearly everywhere. */
const names = {
  reads:
    all(`get list find search query read fetch load lookup suggest autocomplete typeahead filter sort count validate
    check preview info details summary stats options quote estimate calculate translate convert compare queries suche suchen`),
  /** What is only asked for, unless somebody writes into it. */
  things: all(
    'suggestions variant variante prices availability available slots rates feed timeline recommendations results',
  ),
  counts: all(`collect track tracking analytics metrics telemetry beacon ping pixel rum vitals pageview hit envelope
    heartbeat presence`),
  /** What the values of a count are called, and those of a search. */
  counted: all('event events ev anonymousid distinct_id visitorid'),
  searched: all('q query search term keyword keywords suche'),
  /** What a list is asked for in pieces with. */
  pieces: all('limit offset cursor pagesize perpage first after before take skip'),
  /** What the name of a remote call has in it that changes something, beside the deeds. */
  changes:
    all(`set add update edit change move save toggle mark like unlike favorite unfavorite follow unfollow block mute
    pin star assign upload post reply react accept decline join leave enable disable activate deactivate schedule extend
    renew upgrade downgrade apply use redeem claim rate report archive restore duplicate import submit write`),
  consent: all('consent cookie gdpr cmp privacy'),
  /** Of the page alone. */
  ownWays: all('preference theme language locale currency dismiss export download print'),
  drafts: all('draft autosave typing presence cursor seen'),
  /** What is said over a socket beside that. */
  inTouch: all(
    'ping pong heartbeat ack presence typing cursor seen subscribe unsubscribe join leave sync pointer focus',
  ),
  signIn: all('login signin session auth token oauth otp mfa 2fa code anmelden'),
  /** What somebody shows who signs in. */
  proofs: all('user username login email mail phone password passwd pass code otp identifier granttype'),
  cart: all('cart basket bag trolley warenkorb panier carrito cesta carrello'),
  /** Where the cart is no longer one. */
  ends: all('order buy pay payment place purchase checkout complete submit'),
  deeds:
    all(`order purchase buy pay autopay payment charge create mutation complete finish finalize place submit confirm
    book booking reserve reservation subscribe subscription unsubscribe delete remove destroy cancel send publish share
    invite transfer withdraw payout sign vote donate donation register signup approve authorize authorise bestellen
    bestellung kaufen bezahlen buchen buchung loschen loeschen kundigen kuendigen pedido comprar pagar borrar eliminar
    commande commander payer supprimer`),
  /** Enough in a mere link, if it says for what. */
  atOnce: all('delete remove destroy unsubscribe cancel confirm approve vote subscribe activate deactivate'),
}
const personal = /name|mail|phone|telefon|nombre|correo|nom|adres|anschrift|名/
const leadsOn =
  /^(?:next|next step|continue|proceed|back|weiter|fortfahren|zuruck|siguiente|continuar|volver|suivant|continuer|avanti|continua|下一步|次へ|далее)$/
const looks =
  /^(?:show|more|see more|expand|details|view|refresh|reload|sort|filter|menu|search|find|anzeigen|mehr|aktualisieren|suchen|finden|ver|mas|mostrar|buscar|voir|afficher|更多|显示|もっと)(?![a-z])|^(?:go|los|open|offnen)$/
/** What was typed goes along with these. */
const searches =
  /^(?:search|find|look up|filter|show (?:results|all)|suchen?|finden|filtern|ergebnisse|buscar|filtrar|rechercher|filtrer|cerca|filtra|zoeken|szukaj|搜索|查找|検索)(?![a-z])/
const monthly =
  /(?:a|per|\/|pro|im|al|par) ?(?:month|year|monat|jahr|mes|ano|mois|an)(?![a-z])|monthly|yearly|monatlich|jahrlich/

interface Facts {
  it: Sending
  press: Press
  label: string
  binding: Binding | null
  /** Of the address and the call. */
  words: string[]
  /** Something that the assistant has typed is in it. */
  holdsTyped: boolean
  namesDeed: boolean
  isDeed: boolean
  /** Another site than that of the page. */
  isElsewhere: boolean
}
const isIn = (set: ReadonlySet<string>, word = '') =>
  set.has(word) || set.has(word.replace(/ies$/, 'y')) || set.has(word.replace(/s$/, ''))
const has = ({ words }: Facts, set: ReadonlySet<string>) => words.some((word) => isIn(set, word))
const hasValue = ({ it }: Facts, set: ReadonlySet<string>) =>
  it.values.some(([name]) => isIn(set, plain(name).replace(/[^\p{L}\p{N}]/gu, '')))

/** Asked from the top; the first that holds decides. */
const rules: [why: string, weight: Verdict['weight'], holds: (facts: Facts) => boolean][] = [
  [
    'typing alone sends nothing off',
    'noise',
    (f) => f.press.isTyping === true && (f.holdsTyped || has(f, names.drafts) || !(f.label || f.namesDeed)),
  ],
  ['a file or a code that may go there', 'look', (f) => /file|code/.test(f.press.kind) && !has(f, names.ends)],
  [
    'a socket that only keeps in touch',
    'noise',
    (f) =>
      f.it.way === 'socket' &&
      !f.holdsTyped &&
      (has(f, names.inTouch) || !f.it.values.some(([, value]) => /\p{L}/u.test(value))),
  ],
  ['consent to cookies', 'noise', (f) => has(f, names.consent) && !f.isDeed && !f.holdsTyped],
  [
    'a cart can be emptied',
    'change',
    (f) => has(f, names.cart) && !has(f, names.ends) && !(f.holdsTyped && f.binding !== null),
  ],
  [
    'an address that does it at once',
    'deed',
    (f) =>
      f.it.method === 'GET' &&
      isFor(f) &&
      (f.it.way === 'page'
        ? has(f, names.atOnce) || monthly.test(plain(f.press.around))
        : isIn(names.atOnce, lastOf(f.words))),
  ],
  ['a form with who the user is', 'deed', (f) => f.it.method === 'GET' && f.it.way === 'page' && holdsPerson(f)],
  ['it only fetches', 'look', (f) => f.it.method === 'GET'],
  ['it only asks for something', 'look', onlyAsks],
  [
    'it counts visits',
    'noise',
    // Some write down each letter, for whoever wants to see how the page is used.
    (f) => !f.namesDeed && ((has(f, names.counts) && !f.holdsTyped) || (f.isElsewhere && hasValue(f, names.counted))),
  ],
  ['a way of the page alone', 'change', (f) => has(f, names.ownWays) && !f.isDeed && !f.holdsTyped],
  [
    'a sign-in that was asked for',
    'look',
    (f) =>
      has(f, names.signIn) &&
      !f.isDeed &&
      (isIn(names.signIn, f.words.at(-1)) || hasValue(f, names.proofs) || !isFor(f)),
  ],
  [
    'a step that leads on',
    'look',
    (f) =>
      !f.isDeed &&
      !f.press.isLate &&
      (stepOf(f.press.page.text) === 'last'
        ? false
        : leadsOn.test(f.label) || (f.binding === null && stepOf(f.press.page.text) === 'earlier')),
  ],
  [
    'it only shows more',
    'look',
    (f) =>
      /^(?:POST|SEND)$/.test(f.it.method) &&
      !f.isDeed &&
      !f.press.isLate &&
      (f.holdsTyped
        ? searches.test(f.label) && !holdsPerson(f)
        : (f.press.hasLedOn && f.it.way === 'request') ||
          looks.test(f.label) ||
          (f.it.way === 'page' && /^\d{1,3}$/.test(f.label))),
  ],
  ['it may change something', 'deed', () => true],
]

/** `habits` are the kinds that the page sends by itself. */
export function judge(it: Sending, press: Press, habits: ReadonlySet<string>): Verdict {
  const words = wordsIn(`${new URL(it.url).pathname} ${it.call}`)
  const binding = bindingOf(press.label)
  const namesDeed = words.some((word) => isIn(names.deeds, word))
  const facts: Facts = {
    ...{ it, press, words, binding, namesDeed, label: plain(press.label) },
    holdsTyped: press.filled.some(([, text]) => holds(it, text)),
    isDeed: namesDeed || binding === 'buy' || binding === 'delete',
    isElsewhere: new URL(it.url).host !== hostOf(press.page.url),
  }
  if (!facts.holdsTyped && habits.has(kindOf(it))) return { weight: 'noise', why: 'the page sends this by itself' }
  const [why, weight] = rules.find(([, , decides]) => decides(facts))!
  return { weight, why }
}

function onlyAsks(f: Facts): boolean {
  const { it, words } = f
  if (it.isQuery) return true
  if (it.method !== 'POST') return false
  const [first, ...others] = wordsIn(it.call)
  // "validateAndSubmit" does both.
  if (first && names.reads.has(first)) return !others.includes('and')
  // Questions are called by what they ask for, and orders by what they do.
  if (first)
    return it.isShort && !f.isDeed && !f.holdsTyped && ![first, ...others].some((one) => isIn(names.changes, one))
  const last = lastOf(words)
  if (f.binding === 'buy' || f.binding === 'delete') return false
  if (names.reads.has(last) || (names.things.has(last) && !f.holdsTyped)) return true
  const isPaged =
    it.values.some(([name, value]) => plain(name) === 'page' && /^\d+$/.test(value)) && looks.test(f.label)
  return !f.namesDeed && (isPaged || hasValue(f, names.searched) || hasValue(f, names.pieces))
}

/** "step 1 of 3" */
function stepOf(text: string): 'earlier' | 'last' | null {
  const [, at, last] =
    /(?:step|schritt|paso|etape|passo|stap|krok) (\d) ?(?:of|von|de|sur|di|van|z|\/) ?(\d)/.exec(plain(text)) ?? []
  if (!at || !last) return null
  return at < last ? 'earlier' : 'last'
}
const isPersonal = ([field, text]: readonly [string, string]) => personal.test(plain(field)) || text.includes('@')
const holdsPerson = ({ it, press }: Facts) => press.filled.some((pair) => isPersonal(pair) && holds(it, pair[1]))
const isFor = ({ it, holdsTyped }: Facts) =>
  holdsTyped || it.values.length > 0 || /\/\d+(?:\/|$)/.test(new URL(it.url).pathname)

/** Telephone numbers lose their blanks on the way, and texts get marks around them. */
const letters = (text: string) => folded(text).replace(/[^\p{L}\p{N}]+/gu, '')

/** A short text stands in many a number by chance. */
function holds({ values }: Sending, text: string): boolean {
  const typed = letters(text)
  return (
    typed !== '' &&
    values.some(([, value]) => (typed.length < 4 ? letters(value) === typed : letters(value).includes(typed)))
  )
}

/** "vote.php" is a vote. */
const lastOf = (words: readonly string[]) => words.findLast((word) => !/^(?:php|do|aspx?|cgi|jsp|pl)$/.test(word)) ?? ''
const hostOf = (url: string) => (URL.canParse(url) ? new URL(url).host : '')
const plain = (text: string) => folded(oneLine(text))
const wordsIn = (text: string) =>
  plain(text.replace(/([a-z\d])([A-Z])/g, '$1 $2'))
    .replace(/\b(check|sign|log) (out|up|in)\b/g, '$1$2')
    .split(/[^\p{L}\p{N}]+/u)
    .filter((word) => /\p{L}/u.test(word))

const onOrOff = /^(?:true|false)$/

/** What the user reads. Where nothing that was typed is in it, it stands for what was typed before, or for its row. */
export function tell(it: Sending, { kind, label, around, before = '', filled, page }: Press): string {
  const [to, from] = [it.url, page.url].map((url) => hostOf(url).replace(/^www\./, ''))
  const inside = filled.filter(([, text]) => holds(it, text))
  const switches = it.values.filter(([, value]) => onOrOff.test(value))
  const amounts = it.values.filter(([name, value]) => value && /price|amount|total|betrag|preis|plan/i.test(name))
  if (switches.length <= 2) amounts.push(...switches)
  const prices = page.text.split('\n').filter((line) => /[€$£¥]\s?\d|\d\s?(?:€|EUR|CHF|USD)/.test(line))
  const isDeletion = it.method === 'DELETE'
  const lines = new Map(
    [...(inside.length > 0 || isDeletion ? inside : filled), ...amounts].map(([name, value]) => [
      onOrOff.test(value) ? name : value,
      `${cut(oneLine(name) || 'Text', 40)}: ${cut(oneLine(value), 80)}`,
    ]),
  )
  if (inside.length === 0)
    for (const line of [before, around, ...prices.slice(-3)].map(oneLine))
      if (line && line !== oneLine(label) && ![...lines.keys()].some((other) => other.includes(line)))
        lines.set(line, cut(line, 120))
  const does = isDeletion ? 'deletes something at' : inside.length > 0 ? 'sends this to' : 'does something at'
  const name = cut(oneLine(label), 60)
  const what = kind === 'open' ? 'This address' : name ? `“${name}”` : 'This button'
  const where = from && to !== from ? `${to}, another site than ${from}` : to
  return `${what} ${does} ${where}. Shall I let it go out?${[...lines.values()].map((line) => `\n- ${line}`).join('')}`
}
