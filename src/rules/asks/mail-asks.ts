/*
 * Turns a message into a filter for mails and that filter into a search for Gmail. Text with
 * Chinese characters and text in letters take separate ways, but both give up with null when words
 * remain that they can't place, so a half understood request is not carried out. In letters, other
 * phrasings are first rewritten to one plain form, which is then split into verb, describing words
 * and rest. Two smaller readers spot a question for the number of unread mails and a pick from a
 * list already shown.
 */
import { ordinalIn } from '#rules/asks/follow-ups'
import { asWritten, bare, folded } from '#rules/asks/order-words'
import { anyOf } from '#rules/phrases'
import { oneLine, textOf } from '#rules/text'
import { addDays, type Day, dayOf, instantIn } from '#rules/time/calendar'
import { periodIn } from '#rules/time/periods'

/** Which mails a message wants to see, where its words leave no doubt. */
export interface MailAsk {
  from?: string
  about?: string
  isUnread?: true
  hasFiles?: true
  /** Both days included. */
  period?: { from: string; to: string }
  /** "The last three"; one is read out whole. */
  most?: number
}

type Part = 'from' | 'about' | 'unread' | 'files' | 'inbox'

/** What may stand behind the word for mail, by how it begins. */
const parts: readonly (readonly [Part, string])[] = [
  ['files', 'with (?:an? )?(?:attachments?|files?)|mit (?:anhang|anhangen|dateien)|con (?:archivos? )?adjuntos?'],
  [
    'unread',
    "(?:(?:that |which )?i (?:haven't|have not) (?:read|seen|opened)(?: yet)?)|unread|not read yet|die ich (?:noch )?nicht gelesen habe|ungelesen|(?:que )?no (?:he )?leidos?|sin leer|nuevos?",
  ],
  [
    'inbox',
    'in (?:my |the )?(?:inbox|gmail|mailbox)|on gmail|im posteingang|in gmail|en (?:mi |la )?(?:bandeja(?: de entrada)?|gmail)|electronicos?|recientes?',
  ],
  [
    'about',
    'about|regarding|concerning|mentioning|with the subject|uber|wegen|zu[mr]?(?: thema)?|mit dem betreff|betreffend|sobre|acerca del?|con el asunto',
  ],
  ['from', 'sent by|written by|from|by|von|vom|seit|del?|desde|enviados? por|since'],
]
/**
 * Stands in the same order as the groups of anyPart, so the place of the group that matched gives
 * the name. Any brackets added inside the words of a part must be non-capturing, or the names
 * shift.
 */
const partNames = parts.map(([name]) => name)
const anyPart = new RegExp(
  `(?<![\\p{L}\\d])(?:${parts.map(([, words]) => `(${words})`).join('|')})(?![\\p{L}\\d])`,
  'gu',
)

/**
 * Each row starts at two, so the value of a word is its place in the row plus 2.
 */
const numbers = [
  ['two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten'],
  ['zwei', 'drei', 'vier', 'funf', 'sechs', 'sieben', 'acht', 'neun', 'zehn'],
  ['dos', 'tres', 'cuatro', 'cinco', 'seis', 'siete', 'ocho', 'nueve', 'diez'],
]
const number = `\\d{1,2}|${numbers.flat().join('|')}`
const unread = 'new|unread|unopened|neuen?|neues|ungelesenen?|nuevos?|no leidos?'
const latest = 'latest|last|most recent|newest|recent|letzten?|neuesten?|jungsten?|aktuellen?|ultimos?'
const shows =
  "(?:show|list|check|read|get|find|search|search for|look for|look up|give|pull up|see|display|fetch|open|tell)(?: me)?|do i have|have i got|have i|did i get|did i receive|got|are there|is there|what's in|what is in|what are(?= my)|" +
  "(?:zeige?|liste?|lies|lese|prufe?|checke?|suche?|finde?|hole?|gib|offne?)(?: mir)?|hab(?:e)? ich|gibt es|gibt's|sind|was ist(?: neu)?(?= i[nm] )|welche|was steht in|" +
  '(?:muestra|muestrame|ensename|ensena|dame|lee|leeme|lista|busca|buscame|revisa|abre|ver)(?:me)?|tengo|hay|que hay en|he recibido|me han llegado|cuales son'
const fillers =
  'any|all|all of|my|the|some|of|in|a|an|meine?[mn]?|die|den|das|der|im|irgendwelche|alle|eine?|mis?|los?|las?|el|la|algun|alguno?s|en|todos'
const mail = 'e-?mails?|mails?|gmail|inbox|mailbox|posteingang|correos?(?: electronicos?)?|bandeja de entrada'
/**
 * The fillers in front are taken before "how" begins, so "my mails" leaves both "shows" and "how"
 * empty, while "the last three mails" gives "last three " with its closing blank. The mail word
 * must not run on into a letter, digit or hyphen.
 */
const ask = new RegExp(
  `^(?:(?<shows>${shows}) )?(?:(?:${fillers}) )*(?<how>(?:(?:${unread}|${latest}|${number}|${fillers}) )*)(?:${mail})(?: messages?| inbox)?(?<rest>(?![\\p{L}\\d-]).*)$`,
  'u',
)
const own = '(?:my |the |meine[nmr]? |den |mis? |el )?'
const gets =
  'do i have|did i (?:get|receive)|have i (?:got|received)|i (?:got|received)|hab(?:e)? ich|he recibido|tengo|me han llegado'
/** Other ways to say it, with the one that is read further. */
const otherWays: readonly (readonly [RegExp, string])[] = (
  [
    [
      `^(?:what's new in|what is new in|was gibt(?: es|'s) neues (?:im|in)|was ist neu (?:im|in)|que hay de nuevo en) ${own}(?:${mail})$`,
      'show new mails',
    ],
    [
      `^(?:find|search(?: for)?|look for|suche?|finde|busca)(?: me| mir)? (?!.*(?:about|from|uber|von|sobre))(.+) (?:in|im|en) ${own}(?:${mail})$`,
      'show mails about $1',
    ],
    [
      `^(?:search|look through|go through|durchsuche|suche?|busca)(?: in| en)? ${own}(?:${mail}) (?:for|nach|por) (.+)$`,
      'show mails about $1',
    ],
    [
      `^(?:find|search for|look for|suche?|finde|busca)(?: me| mir)? ${own}(?:die )?(${mail}) (?:with|mit|con) (?!(?:an? )?(?:attach|anhang|datei|files?|adjunto|archivo))(.+)$`,
      'show $1 about $2',
    ],
    [`^(?:what|which|welche|que|cuales) (.*?(?:${mail}))(?: (?:${gets}))(.*)$`, 'show $1$2'],
    [`(${mail}) (?:that |which )?i (?:got|received)(?= |$)`, '$1'],
    [
      `^((?:meine?|die|alle|mis|los) .*(?:${mail}).*) (?:checken|zeigen|anzeigen|vorlesen|lesen|ansehen|prufen)$`,
      'show $1',
    ],
  ] as const
).map(([pattern, as]) => [new RegExp(pattern, 'u'), as])

/** In German the verb may come last. */
const closing =
  / (?:an|vor|durch|raus|anzeigen|zeigen|vorlesen|lesen|ansehen|suchen|finden|checken|prufen|da|bekommen|erhalten|there|received)$/

const zhMail =
  /^(.*?)(?:电子|電子)?(?:邮件|郵件|邮箱|郵箱|收件箱|收件匣)(?:里|裡)?(?:有什么|有什麼|有哪些)?(?:新的)?(?:吗|嗎|呢)?$/
const zhShows =
  /^(?:请|請|帮我|幫我|给我|給我|看看|看一下|看|显示|顯示|查看|读一下|读|讀|打开|找一下|找|搜索|查一下|查|列出|检查|檢查|有没有|有沒有|没有|沒有|我有|我|有|一下|的)+/
/**
 * The order matters, because each match is cut out before the next pattern looks. The sender comes
 * last: its pattern takes nearly anything that ends in 的 and would swallow a day or "unread" that
 * still stood there.
 */
const zhParts: readonly (readonly [Part | 'latest' | 'when', RegExp])[] = [
  ['about', /(?:关于|關於)(.{1,30}?)的/],
  ['unread', /(?:没有读过|没读过|没看过|未读|未讀|(?<!最)新)的?/],
  ['latest', /(?:最新|最近|最后|最後)(?:的?([一两三四五六七八九十\d]{1,2})封)?的?/],
  ['files', /(?:带附件|有附件|帶附件)的?/],
  ['when', /(?:今天|昨天|前天|这周|這週|本周|本週|上周|上週|这个月|上个月)(?:收到)?的?/],
  ['from', /^(?:来自|來自)?(.{1,20}?)(?:发来|发给我|發來|寄来|寄來|写来)?的$/],
]
/** "Search the mails for invoices". */
const zhSearch =
  /^(?:请|帮我|幫我)*(?:搜索|查找|找|在)(?:一下)?(?:我的?)?(?:邮件|郵件|邮箱|郵箱)(?:里|裡|中)(?:的|找|搜索)(.{1,30})$/
/**
 * The place of a numeral in this string plus 1 is its value.
 */
const zhNumbers = '一二三四五六七八九十'

export function mailAsk(text: string, today: Day): MailAsk | null {
  const own = oneLine(textOf(text))
  if (!own || own.length > 160) return null
  // A single Chinese character is enough to send the whole message that way.
  return /\p{Script=Han}/u.test(own) ? inChinese(own, today) : inLetters(own, today)
}

/** "Read my mails about the trip and tell me when to be there" wants more than a list. */
const asksMore =
  / (?:and|then|und|dann|y|luego) (?:then |dann |luego )?(?:tell|say|summari[sz]e|sum up|explain|answer|reply|write|draft|let me know|find|check|count|translate|sage?|fasse?|erklare?|antworte|beantworte|schreibe?|ubersetze?|nenne?|dime|resume|explica|responde|escribe|traduce)(?![\p{L}\d])/u

/**
 * Gives null unless there is a verb or a describing word before the word for mail, and nothing
 * more is asked than to see the mails.
 */
function inLetters(text: string, today: Day): MailAsk | null {
  const plain = bare(text).replace(/ (?:bitte|please|por favor|mal)(?= )/g, '')
  // Each rewrite works on the result of the one before. "welche mails habe ich von anna bekommen"
  // becomes "show mails von anna bekommen", and then loses its last word.
  const said = otherWays.reduce((left, [way, as]) => left.replace(way, as), plain).replace(closing, '')
  const { shows = '', how = '', rest = '' } = ask.exec(said)?.groups ?? {}
  if (!(shows || how) || asksMore.test(said)) return null
  // Whoever opens the inbox wants to see it as it is.
  if (/^(?:open|offne?|abre)/.test(shows) && !how) return null
  // "Give me an email about the delay" wants one written.
  if (/^(?:give|show|tell|gib|zeig|dame|get)/.test(shows) && / (?:an?|eine?|un) (?:e-?)?(?:mail|correo)/.test(said))
    return null
  const found: MailAsk = {}
  // Each word in "how" ends with a blank, and one is put in front, so only whole words are found.
  if (new RegExp(`(?:^| )(?:${unread}) `).test(` ${how}`)) found.isUnread = true
  const isLatest = new RegExp(`(?:^| )(?:${latest}) `).test(` ${how}`)
  const [count] = new RegExp(`(?<![\\p{L}\\d])(?:${number})(?![\\p{L}\\d])`, 'u').exec(how) ?? []
  // In "last gmail mails" the word that matched is "gmail", which ends like a single mail; the
  // plural that follows it in the rest shows that several are meant.
  const isOne =
    !/^(?:e-?mails|mails|correos)/.test(said.slice(said.length - rest.length).trim()) && isSingle(said, rest)
  // "drei" stands at place 1 in its row and gives -1 in the others, so the highest place plus 2 is
  // 3. With no number, a single mail counts as one when it is the latest or is to be read out;
  // "the last mails" sets no limit.
  if (count) found.most = Number(count) || 2 + Math.max(...numbers.map((words) => words.indexOf(count)))
  else if (isOne && (isLatest || /^(?:read|lies|lese|lee|was steht)/.test(shows))) found.most = 1
  // The closing pattern takes off one word at a time, so a second one at the end goes here.
  return withRest(found, rest.replace(closing, ''), text, today)
}

const isSingle = (said: string, rest: string) =>
  /(?:mail|correo(?: electronico)?)$/.test(said.slice(0, said.length - rest.length))

/**
 * Splits the rest at the words that open a part and gives each the text up to the next such word.
 * Text that fits no part makes the whole request null.
 */
function withRest(found: MailAsk, rest: string, text: string, today: Day): MailAsk | null {
  const marks = [...rest.matchAll(anyPart)]
  // Only a time may stand before the first part, as in "mails yesterday from anna". Without any
  // part, the whole rest must be a time.
  const before = rest.slice(0, marks[0]?.index ?? rest.length).trim()
  if (before && !addPeriod(found, asWritten(text, before), today)) return null
  for (const [place, mark] of marks.entries()) {
    // One group takes part in each match, and its place leads to the name.
    const name = partNames[mark.slice(1).findIndex((part) => part !== undefined)]!
    const value = rest.slice(mark.index + mark[0].length, marks[place + 1]?.index).trim()
    const written = value && asWritten(text, value)
    if (name === 'from' || name === 'about') {
      // "From" or "about" with nothing behind it is an unfinished request.
      if (!written) return null
      // "From yesterday" names a day and no sender, so this is tried before the words are taken as
      // a name.
      if (addPeriod(found, written, today)) continue
      // "Anna last week" is parted into the sender "Anna" and the time "last week".
      const { words, when } = withoutPeriod(written, today)
      if (when) addPeriod(found, when, today)
      // "Banco de España" and "the day of the trip" hold such a word themselves.
      const last = found.from ? 'from' : found.about && /^del?$/.test(mark[0]) ? 'about' : null
      // For "von Banco de España" the sender is "Banco" at first; "de" opens a second part, which
      // is joined on again instead of replacing it.
      if (last && name === 'from') found[last] = `${found[last]} ${mark[0]} ${words}`
      else found[name] = words
    } else {
      if (name === 'unread') found.isUnread = true
      if (name === 'files') found.hasFiles = true
      // Behind "unread", "with files" or "in my inbox" only a time makes sense. The inbox itself
      // sets no field.
      if (value && !addPeriod(found, written, today)) return null
    }
  }
  return found
}

/** True when the words say nothing but when. */
function addPeriod(found: MailAsk, words: string, today: Day): boolean {
  // The small word in front is dropped for the checks only; periodIn still gets the words as they
  // came.
  const own = folded(words).replace(
    /^(?:from|of|since|in|on|for|von|vom|seit|aus|fur|de|del|desde|esta|diese[rn]?) /,
    '',
  )
  // Both tests must agree: periodIn has to find a time, and the words as a whole must have the
  // form of one. More than four words, or a start with "my", is taken for something else.
  const period = own.split(' ').length <= 4 && !/^(?:my|mein|mi) /.test(own) ? periodIn(words, today) : null
  if (!period || !isWhen.test(own)) return false
  // Written only on success, so a failed try leaves the filter as it was. A later time replaces an
  // earlier one.
  found.period = { from: period.from, to: period.to }
  return true
}

/** A name that holds no word of time is nobody's day. */
const isWhen = new RegExp(
  `^(?:the |den |der |la |el |las? )?(?:${
    anyOf(
      `today, yesterday, the day before yesterday, this week, last week, past week, this month, last month, this year, last year, last night, this morning, heute, gestern,
    vorgestern, dieser woche, diese woche, letzter woche, letzte woche, letzten woche, diesem monat, letztem monat, letzten monat, hoy, ayer, anteayer, esta semana, semana, semana pasada, la semana pasada,
    este mes, el mes pasado, mes pasado, monday, tuesday, wednesday, thursday, friday, saturday, sunday, montag, dienstag, mittwoch, donnerstag, freitag, samstag, sonntag,
    lunes, martes, miercoles, jueves, viernes, sabado, domingo`,
    ).source
  }|(?:last|past|letzten|ultimos) \\d{1,3} (?:days|tagen?|dias)|\\d.*)$`,
)

/**
 * Looks for a time in the last words of a name or subject, longest ending first and at most four
 * words. The first word is kept in any case, so the name never ends up empty.
 */
function withoutPeriod(words: string, today: Day): { words: string; when: string } {
  const all = words.split(' ')
  for (let start = Math.max(1, all.length - 4); start < all.length; start += 1) {
    const when = all.slice(start).join(' ')
    // Cutting here would leave "Anna on" as the name, so the search stops and the words stay
    // whole.
    if (/^(?:on|am|el|at)$/i.test(all[start - 1]!)) break
    // The empty object is thrown away; only the answer counts.
    if (addPeriod({}, when, today)) return { words: all.slice(0, start).join(' '), when }
  }
  return { words, when: '' }
}

function inChinese(text: string, today: Day): MailAsk | null {
  // Blanks and punctuation go first, so the patterns can expect the words side by side.
  const own = text.replace(/[\s，,。.！!？?]+/g, '')
  // These verbs ask to reply, write, send, delete, translate or mark, not to list. A verb followed
  // by 件 is let through, as the two may form another word.
  if (/^(?:请|帮我|幫我|给我)*(?:回复|回覆|回|写|寫|发|發|转发|轉發|删|刪|翻译|翻譯|标记|總結|总结)(?!件)/.test(own))
    return null
  const about = zhSearch.exec(own)?.[1]
  // The search phrase takes everything after the mailbox as the subject, so no day or sender is
  // looked for in it.
  if (about) return { about }
  const [, before] = zhMail.exec(own.replace(/收到了?(?:什么|什麼|哪些)/, '的')) ?? []
  if (before === undefined) return null
  let rest = before.replace(zhShows, '')
  const found: MailAsk = {}
  for (const [name, pattern] of zhParts) {
    const [whole, value] = pattern.exec(rest) ?? []
    if (!whole) continue
    // For 看看妈妈昨天发来的邮件 the rest is 妈妈昨天发来的; cutting out 昨天 leaves 妈妈发来的, from which the sender 妈妈
    // is read.
    rest = rest.replace(whole, '')
    if (name === 'when') found.period = periodIn(whole, today) ?? undefined!
    else if (name === 'latest')
      found.most = value ? Number(value) || (value === '两' ? 2 : zhNumbers.indexOf(value) + 1) : 10
    else if (name === 'unread') found.isUnread = true
    else if (name === 'files') found.hasFiles = true
    else if (name === 'from' || name === 'about') found[name] = value!
  }
  // Anything left over besides a stray 的 or 我的 was not understood, and then no list is better than
  // a wrong one.
  return rest.replace(/^的|我的?$/g, '') ? null : found
}

/**
 * Anchored at both ends, so a question that also names a sender or a day is not taken for a plain
 * count.
 */
const counts = new RegExp(
  `^(?:how many|wie viele|cuantos) (?:${unread}) (?:${mail})(?: sin leer| no leidos)?(?: (?:${gets}|are there|gibt es|hay))?$|^cuantos correos (?:tengo )?(?:sin leer|no leidos)(?: tengo)?$`,
)
const countsInChinese = /^我?(?:还|現在|现在)?有(?:多少|几)封?(?:新|未读|未讀)(?:的)?(?:电子)?(?:邮件|郵件)$/

/** "How many unread mails do I have?" */
export function countsUnread(text: string): boolean {
  const own = bare(oneLine(textOf(text)))
  return counts.test(own) || countsInChinese.test(own)
}

/**
 * One free word is allowed between the known ones, which is where "second" or "3" stands.
 */
const readsOne =
  /^(?:read|open|show(?: me)?|zeige?(?: mir)?|lies(?: mir)?|offne|lee(?:me)?|abre|muestra(?:me)?)(?: (?:the|die|den|das|el|la|number|nummer|numero|mail|email|e-mail|correo))*(?: \S+)?(?: (?:one|mail|email|e-mail|correo|vor|an))*$/
const readsOneInChinese =
  /^(?:读|讀|打开|打開|看看|看|显示)(?:一下)?(?:第[一二三四五]|最后一|最後一)(?:封|个|個)?(?:邮件|郵件)?$/

/** "Read the second one": its place in a list that was shown. */
export function mailPlace(text: string): number | null {
  const own = oneLine(textOf(text))
  const said = bare(own)
  if (!readsOne.test(said) && !readsOneInChinese.test(said)) return null
  // An ordinal is preferred; otherwise a number from 1 to 10 at the very end counts. "Show 12"
  // gives null, since the 2 follows another digit.
  return ordinalIn(own) ?? (Number(/(?<!\d)([1-9]|10)$/.exec(said)?.[1]) || null)
}

/** As Gmail searches. Its days would be those of California, so it is told the moments. */
export function mailQuery({ from, about, isUnread, hasFiles, period }: MailAsk, zone: string): string {
  // Gives midnight at the start of the day in the given zone, in whole seconds.
  const start = (day: string, later = 0) => {
    const at = addDays(dayOf(day)!, later)
    return Math.floor(instantIn({ ...at, h: 0, mi: 0 }, zone) / 1000)
  }
  return [
    from ? `from:(${telling(from)})` : !about && 'in:inbox',
    about && telling(about),
    isUnread && 'is:unread',
    hasFiles && 'has:attachment',
    period && `after:${start(period.from)} before:${start(period.to, 1)}`,
  ]
    .filter(Boolean)
    .join(' ')
}

/** A mail need not hold the small words with which people speak of it. */
function telling(words: string): string {
  // These characters mean something in a Gmail search or would close the brackets around the
  // sender, so they become blanks.
  const all = words
    .replace(/["(){}:]/g, ' ')
    .trim()
    .split(/\s+/)
  const large = all.filter((word) => !small.test(word))
  // "the trip to Rome" is searched as "trip Rome". If all the words are small ones they are kept,
  // or the search would lose this part.
  return (large.length > 0 ? large : all).join(' ')
}

const small =
  /^(?:the|an?|my|our|of|to|for|der|die|das|den|dem|des|eine?[nrms]?|meine?[nrms]?|unsere?[nrms]?|el|la|los|las|una?|mis?|del?|al)$/i
