import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { plain } from '#rules/pages/site-words'

/**
 * Pages that want to know what their visitors do. "OK" agrees to it there, and "Decline" refuses an invitation elsewhere: only
 * the sentence above a button says which of the two it is.
 */

/** Long patterns stand on several lines. */
const joined = (words: string) => words.replace(/\n\s*/g, '')
/** In browsers, and not in an oven. */
const called = new RegExp(
  joined(`cookie|evaste|informasjonskaps|kolacic|slapuk|sikdat|kupsis|piskotk|vafrakok|vidakuzi|куки|бисквитк|колачић
    |クッキー|쿠키|คุกกี้|कुकी|কুকি|کوکی|كوكيز|ملفات تعريف الارتباط`),
)
/** Elsewhere they are called like cakes, and nobody “uses” these. */
const likeCakes = /(?<![a-z])(?:suti(?:k|ket|kkel)|kakor|cerez(?:ler\p{L}*)?|galetes)(?!\p{L})|עוגיות/u
const inUse = /hasznal|anvand|kullan|utilit|fem servir|משתמש|שימוש/
const cookies = { test: (form: string) => called.test(form) || (likeCakes.test(form) && inUse.test(form)) }
const food =
  /\d cookies|(?<![a-z])(?:bak(?:e|es|ed|ing|ery)|backen|backt|backerei|dough|teig|recipe|rezept|receta|recette|ricetta|butter|sugar|zucker|chocolate|schoko|oven|ofen|delicious|lecker|party|bring|game|order|bestell)/
/** What nobody does but who watches. */
const watching = new RegExp(
  joined(`advertis|(?<![a-z])ads(?![a-z])|werb(?:ung|e)|publicid|publicit|pubblicit|reklam|personali[sz]|personnalis|tracking(?! (?:number|code|id))|trackers|traceurs|rastreador|surfverhalten|surfgedrag|browsing
    |geolocat|ip address|identifiers|\\d\\d (?:partners?|partenaires|socios)|profile? (?:uber|of you|sur vous)|广告|个性化|広告|追跡`),
  'g',
)
/** Whom it is for, and what they want. */
const speaksOfOthers = new RegExp(
  joined(`partner|partena|parceir|socios|terze parti|terceros|third part|drittan|profil|perfil|anuncio|your (?:consent|permission|data)|einwilligung|zustimmung|(?:ihre|deine) daten
    |votre (?:consentement|accord)|vos donnees|consentimiento|tus datos|consenso|tuoi dati|合作伙伴`),
)
/** What sites do with that. */
const uses = new RegExp(
  joined(`(?<![a-z])(?:us(?:e|es|ing|a|amos|iamo)|shares?|build|store|process|collect|measure|improve)(?![a-z])|verwend|nutzen|nutzt|legen|speicher|verarbeit|auswert|(?<![a-z])messen|mesur|medimos|misuri|utilis|utiliz|mochten wissen|want to know|voulons savoir|queremos saber|vogliamo sapere
    |stock|almacen|guardamos|archivi|tratamos|trait|compart|partag|gebruik|przetwarza|wykorzyst|uzywa(?:my|ja)|使用|分析|收集|利用`),
)
const weSay =
  /(?<![a-z])(?:we|our|wir|unsere?|nous|nos|nuestros|nosotros|noi|nostri|nossos|wij|onze|my|nasi)(?![a-z])|我们|当社/

/** Not the "Cookie policy" at the foot of a page. */
const shortest = { letters: 15, signs: 8 }
const isSentence = (form: string) => form.length >= (/^[ -~]*$/.test(form) ? shortest.letters : shortest.signs)

/** Signs that agree: some bake cookies, and some look for a partner. */
function asksToWatch(form: string): boolean {
  if (!isSentence(form)) return false
  // At its foot a page lists its cookies among other links.
  if (cookies.test(form)) return !food.test(form) && (/[.!?。？]/.test(form) || uses.test(form) || weSay.test(form))
  const signs = new Set(form.match(watching)).size
  return signs > 1 || (signs > 0 && speaksOfOthers.test(form) && uses.test(form) && weSay.test(form))
}

/** Enough to press nothing that may agree to it. */
const mayWatch = (form: string) =>
  isSentence(form) &&
  (cookies.test(form) || ((speaksOfOthers.test(form) || form.search(watching) >= 0) && uses.test(form)))

const accept =
  'accept|akzept|annehm|acept|accett|aceit|akcept|hyvaksy|godkann|godta|prijm|elfogad|kabul|принять|принима|прийня|αποδοχ|αποδεχ|同意|接受'
const yes =
  joined(`${accept}|agree|allow|consent|zustimm|stimme|einverstanden|erlaub|zulassen|acuerdo|autori[sz]|accord|consento|concord|akkoord|toesta|zgadzam
  |tillat|tillad|souhlas|соглас|погодж|允许|許可`)
const necessary =
  joined(`neces|essen[ctz]i|required|needed|functional|technical|notig|notwendig|erforderlich|technisch|imprescindib|tecnic|techniq|requis|indispens|strettamente|noodzakelijk
  |valttamatt|n.dvendig|nodvandig|nezbytn|szukseges|gerekli|zorunlu|необходим|необхідн|απαραιτητ|functione|niezbedn|必要|必需|必须|必須`)
const only =
  'only|just|enough|(?<![a-z])so(?![a-z])|nur|reich|genug|solo|sol[ao]s|seulement|uniquement|suffi|basta|soltanto|apenas|somente|alleen|tylko|vain|endast|bara|kun(?![a-z])|bare|pouze|jen(?![a-z])|csak|yalnizca|sadece|только|тільки|лише|μονο|仅|只|のみ'
/** And neither "allow" nor "alleen". */
const all =
  '(?<![a-z])(?:all(?!ow|e[ei]n)|tou[st]|tod[oa]|tutt|tud[oa]|wszyst|kaikk|vse|ossz|mind|hepsi|tumu)|все|всі|ολα|全部|すべて'
const necessaryOnes = new RegExp(necessary)
const beginsWithOnly = new RegExp(`^(?:${only})`)
const hasAll = new RegExp(all)
const agrees = new RegExp(yes)
const agreesToAll = new RegExp(`(?:${accept}).*(?:${all})|(?:${all}).*(?:${accept})`)
const without = '(?:without|ohne|sans|sin|senza|sem|zonder|bez) '
const least = `(?:${only}).*(?:${necessary})|(?:${necessary}).*(?:${only})`
const agreesToLeast = new RegExp(`${least}|${without}.*(?:${yes})`)
/** How people say no to it. */
const refuses = new RegExp(
  [
    joined(`(?<![a-z])(?:reject|declin|refus|deny|disagree|disallow|opt[ -]?out|disable|deactivat|deaktiv|desactiv|disattiv|interdi|nega(?![a-z])|denega|rejet|afvis|avvis|neka(?![a-z])|block(?![a-z])|ausschlagen|no way|no cookies|m'oppose|ablehn|verweiger
      |rechaz|rifiut|rejeit|recus|weiger|afwijz|odrzu|odmow|odmit|avsla|avboj|hylkaa|kieltay|elutasit|reddet|odbij|zavrn|resping|atmest|noraid|keeldu)
      |απορρι|отклон|отказ|відхил|відмов|拒|거부|거절|رفض|ارفض|דחה|דחיי?ה|סירוב`),
    String.raw`(?<![a-z])(?:not|don't|dont|nicht|no|pas|n'|non|nao|niet|nie)\s?(?:[a-z]+ )?(?:${yes})|不(?:${yes})|しない`,
    least,
    `^(?:(?:continue|read on|weiter|fortfahren|continuar|continuer|continua|doorgaan) )?${without}`,
    '^(?:no|nein|non|nao|nee|nie|いいえ|不)(?:,? (?:thanks?|thank you|danke|merci|gracias|grazie|obrigad[oa]|bedankt|dziekuje))?$',
    `^(?:continue|go on|proceed) with (?:the )?(?:${necessary})`,
    '^(?:none|keine|aucun|ninguna|nessuno|geen|ist nicht ok|please not|bitte nicht|heute nicht|rather not|lieber nicht|liever niet|mejor no|prefiero que no|plutot pas|sans facon|meglio di no)$',
  ].join('|'),
)
/** It leads on to where that is chosen. */
const toChoose =
  joined(`manage|settings?|options?|preferenc|choices|customi[sz]e|purposes|vendors|einstell|anpass|verwalt|auswahl|ajust|configur
    |gerer|parametr|personnal|gestisci|personalizza|opcoes|opzioni|opciones|instellingen|ustawien|更多|设置|管理|設定`)
const choosesThere = new RegExp(toChoose)
/** The same, or to where it is told, or it costs something: "Reject and subscribe". */
const isElse = new RegExp(
  joined(`${toChoose}|learn|more|details|polic|view|mehr|ansehen|datenschutz|impressum|savoir|scopri|詳細
    |(?<![a-z])(?:abo|abbo|suscri|s'abonn|assin|subscri)`),
)
/** What a site does only with whoever may be watched. */
const measures =
  /measur|(?<![a-z])messen|mesur|medi[mr]|misur|mede[mr]|anal[iy]|statisti|estadisti|auswert|audien|marketing|traffic|分析|測定|计/

/** How else notices name what one may agree to. */
const kindsOfCookies = new RegExp(
  joined(`prefer|praferenz|performan|perfil|profil|social|sozial|[ck]omfort|confort|targeting|unclassif|installning|innstilling|indstilling|ustawien|nastaven|beallitas|statyst|tilasto
    |аналит|аналіт|статист|реклам|предпочт|налаштув|στατιστ|διαφημ|통계|광고|统计|統計`),
)
/** What is set in such a notice says no more than who may watch. What has a price, or is called otherwise, is something else. */
export function isConsent(words: string): boolean {
  const form = plain(words)
  const kinds = [called, kindsOfCookies, necessaryOnes, measures, agrees, refuses]
  return !sumIn(words) && (form.search(watching) >= 0 || kinds.some((kind) => kind.test(form)))
}

interface Button {
  text: string
  y?: number
  interactable?: boolean
  disabled?: boolean
}

interface Page<Own extends Button> {
  text: string
  elements?: readonly Own[]
}

interface Control<Own extends Button = Button> {
  element: Own
  label: string
  /** Where it stands in the text of the page. Below 0 where that begins without it. */
  at: number
  /** Of the answers, the smallest that can be had, whatever it is called: "Just what you need" beside "All fine". */
  isLeast?: boolean
}

/** How far from its sentence a wall may have its buttons: all that is wanted may be told in between. `down`: from one of them to the next, in pixels. */
const farthest = { before: 200, after: 1500, down: 200 }

interface Wall<Own extends Button> {
  /** The buttons below its sentence, with nothing between them. */
  answers: Control<Own>[]
  /** What stands elsewhere near it. */
  others: Control<Own>[]
  /** "Read on without ads for 3.99 €": who refuses there may buy something. */
  price?: string
  /** It names cookies, and its answers stand right below. */
  isPlain?: boolean
  /** "We use cookies so that this site works. Got it": it leaves no choice, and nobody agrees to be watched by that. */
  isNotice?: boolean
}

const linesOf = ({ text }: Page<Button>) => text.split('\n').map(plain).filter(Boolean)

/** Null where nobody wants to watch the visitor. */
function wallOn<Own extends Button>(page: Page<Own>): Wall<Own> | null {
  const lines = linesOf(page)
  const sentence = lines.find(asksToWatch)
  if (!sentence) return wallWithoutWords(page)
  const form = lines.join(' ')
  const start = form.indexOf(sentence)
  const end = start + withoutAnswers(sentence, form.slice(start + sentence.length), page.elements).length
  const groups: Control<Own>[][] = []
  let from = 0
  for (const element of page.elements ?? []) {
    const label = labelOf(element)
    // Both are listed in the order of the page, whose text leaves out some labels.
    const first = placeIn(form, label, from)
    // 'By clicking “Accept” you agree'
    const found = first >= start && first < end ? placeIn(form, label, end) : first
    const at = found < 0 || found > end + farthest.after ? from || -1 : found
    const before = groups.at(-1)?.at(-1)
    // “+” in a window that has opened since stands in no text, and only its place tells that it is no answer.
    const isAway = found < 0 && before && Math.abs((element.y ?? 0) - (before.element.y ?? 0)) > farthest.down
    if (isAway || found > end + farthest.after || at < start - farthest.before) continue
    const isBeside = before && at - before.at - before.label.length < 4
    if (isBeside) groups.at(-1)!.push({ element, label, at })
    else groups.push([{ element, label, at }])
    from = found < 0 ? from : at + 1
  }
  const below = groups.filter((group) => group[0]!.at >= end || group[0]!.at < 0)
  const answers = below.find((group) => group.some(({ label }) => agrees.test(label))) ?? below[0] ?? []
  const others = groups.flat().filter((control) => !answers.includes(control))
  // Further below, "Just me" beside "All of us" answers something else.
  const isRightBelow = answers.some(({ at }) => at >= end && at < end + 4)
  const told = form.slice(start, Math.max(end, answers.at(-1)?.at ?? 0))
  const price = sumIn(told)
  const isOpen = groups
    .flat()
    .some(({ label }) => choosesThere.test(label) || agrees.test(label) || refuses.test(label))
  const isToWatch = told.search(watching) >= 0 || speaksOfOthers.test(told) || measures.test(told)
  return {
    answers: answers.map((one) => ({ ...one, isLeast: isRightBelow && isLeast(one, answers) })),
    others,
    price,
    isPlain: isRightBelow && cookies.test(sentence),
    isNotice: !isOpen && !isToWatch && !price && answers.filter(({ label }) => !isElse.test(label)).length === 1,
  }
}

/**
 * "We keep a few crumbs": where a site has words of its own for it, "Accept all" beside "Only necessary" still says what is asked.
 * "Reject all" may as well be about people who want to join, and "Accept only the required terms" makes a contract.
 */
function wallWithoutWords<Own extends Button>({ elements = [] }: Page<Own>): Wall<Own> | null {
  const controls = elements
    .map((element) => ({ element, label: labelOf(element), at: -1 }))
    .filter(({ label }) => !terms.test(label))
  const place = controls.findIndex((one) => isRefusal(one) && agreesToLeast.test(one.label))
  const beside = place < 0 ? [] : controls.slice(Math.max(0, place - 2), place + 3)
  const isYes = ({ label }: Control) => label.length < longest && agreesToAll.test(label) && !agreesToLeast.test(label)
  const yes = beside.find(isYes)
  return yes ? { answers: [yes, controls[place]!], others: [] } : null
}

/** A short notice has its buttons in its own line. Where they stand below it, “by pressing Accept” only speaks of them. */
function withoutAnswers(sentence: string, below: string, elements: readonly Button[] = []): string {
  const labels = elements.map(labelOf).filter((label) => label && placeIn(below, label, 0) < 0)
  for (let left = sentence; ; ) {
    const last = labels.find((label) => left.endsWith(` ${label}`))
    if (!last) return left
    left = left.slice(0, -last.length).trimEnd()
  }
}

const terms =
  /(?<![a-z])(?:terms|agb)(?![a-z])|bedingung|conditions|condiciones|condizioni|condicoes|termini|termos|voorwaarden|条款|条件|协议|規約/

const labelOf = ({ text }: Button) => plain(text).replace(/[^\p{L}\p{N}]+$/u, '')

/** "OK" doesn't stand in "cookies". */
function placeIn(form: string, label: string, from: number): number {
  let at = label ? form.indexOf(label, from) : -1
  const isWithin = (inner = '', outer = '') => /[a-z]/.test(inner) && /[a-z]/.test(outer)
  while (at >= 0 && (isWithin(label[0], form[at - 1]) || isWithin(label.at(-1), form[at + label.length])))
    at = form.indexOf(label, at + 1)
  return at
}

/** Of a label: more is a sentence. */
const longest = 60

const isLeast = ({ label }: Control, answers: readonly Control[]) =>
  beginsWithOnly.test(label) &&
  !agreesToAll.test(label) &&
  answers.some((other) => hasAll.test(other.label) && !beginsWithOnly.test(other.label))

const isRefusal = ({ label, element, isLeast }: Control) =>
  element.interactable !== false &&
  !element.disabled &&
  label.length < longest &&
  (refuses.test(label) || isLeast === true) &&
  !isElse.test(label) &&
  !sumIn(element.text) &&
  bindingOf(label) !== 'buy'

/** Null where nobody wants to watch the visitor. Without `refusal` only a planner can find a way. The `price` is for whoever refuses. */
export function cookieWall<Own extends Button>(
  page: Page<Own>,
): { refusal?: Own; isPlain?: boolean; price?: string } | null {
  const wall = wallOn(page)
  if (!wall) return linesOf(page).some(mayWatch) ? {} : null
  if (wall.price) return { price: wall.price }
  if (wall.isNotice) return null
  // "Continue without accepting" often stands above it all.
  const answer = wall.answers.find(isRefusal)
  const found = answer ?? wall.others.find((one) => agrees.test(one.label) && isRefusal(one))
  return found ? { refusal: found.element, isPlain: answer !== undefined && wall.isPlain === true } : {}
}

const fewButtons = 4

/** What can be pressed there besides, as far as it neither answers such a notice nor leads to what that says of itself. */
export const besideWall = <Own extends Button>({ elements = [] }: Page<Own>): Own[] =>
  elements.filter((one) => !isElse.test(labelOf(one)) && !isConsent(one.text))

/** What such a notice says answers only who asks about that. */
export function answersNothing(page: Page<Button>, line: string, wish: string): boolean {
  const form = plain(line)
  return asksToWatch(form) && uses.test(form) && !mayWatch(plain(wish)) && wallOn(page) !== null
}

/** Whoever presses one of these is watched from then on. */
export function consentsOn<Own extends Button>(page: Page<Own>): Own[] {
  const { answers = [], isNotice } = wallOn(page) ?? {}
  if (isNotice) return []
  const agreesTo = (control: Control<Own>) =>
    !isRefusal(control) && !isElse.test(control.label) && (agrees.test(control.label) || answers.length <= fewButtons)
  return answers.filter(agreesTo).map(({ element }) => element)
}

/** “Accept” in a language that is known here. What any other button does there only a model can tell. */
export const agreesToCookies = (label: string): boolean => agrees.test(labelOf({ text: label }))

/** Somebody has said no to it by a button with this label. */
export function refusesTracking(page: Page<Button>, label: string): boolean {
  const form = labelOf({ text: label })
  const { answers = [], price } = ((refuses.test(form) || beginsWithOnly.test(form)) && wallOn(page)) || {}
  return !price && answers.some((control) => control.element.text === label && isRefusal(control))
}
