import { isAnswer, latestAnswer } from '#chats/messages/latest-answer'
import { stillAsked } from '#chats/messages/still-asked'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { mayBeLogged } from '#memory/log/log-questions'
import { urlsSaid } from '#rules/asks/address-said'
import type { LiveAsk } from '#rules/asks/live-asks'
import { browserChoiceIn } from '#rules/asks/own-chrome-asks'
import { timeIn } from '#rules/asks/reminder-asks'
import { asksForLanguage } from '#rules/language/languages'
import { carriesKey, tellsDeed } from '#rules/pages/acting-links'
import { productAsk } from '#rules/pages/product-pages'
import { normalizeUrl } from '#rules/pages/urls'
import { sitesIn } from '#rules/safety/reach'
import { addDays, dayText, partsIn } from '#rules/time/calendar'
import { periodIn } from '#rules/time/periods'
import { whyNoCommands } from '#tools/commands/place'
import { docsWishes } from '#tools/docs-wishes'
import { namesTraded, pricesIn, projectIn, shareIn } from '#tools/live/prices-asked'
import { kindOfWeather } from '#tools/live/weather-asked'
import { madeWishes } from '#tools/made-wishes'
import { hasService } from '#tools/outside/sources'
import { researchTopic } from '#tools/research-topic'
import { isQuestion, saysThanks } from '#wishes/answers'
import { refusesToRun } from '#wishes/clauses'
import { isOfOwnWords } from '#wishes/own-words'
import { eachSayingOf, type PatternName, saying, sayingFirst, sayingOf, sayingOnly, signsOf } from '#wishes/patterns'
import { beginsPlace } from '#wishes/places'
import { ofSomebody } from '#wishes/pointing'
import { is, type Mark, type Piece, said, says } from '#wishes/said'
import { askedFirst, namesOutside, ordersPlan, servicesMeant } from '#wishes/services'
import { nameIn } from '#wishes/things'
import { firstWord, isNegated, isToldAsOrder } from '#wishes/told'
import type { Found, Order, Wish } from '#wishes/wish'

const isAsked = (text: string) =>
  /[?？]/.test(urlsSaid(text).reduce((rest, url) => rest.replace(url, ''), text)) || says(text, 'asks')

const question = (query: string, live?: LiveAsk[]): Order => ({
  intent: 'question',
  search: { query },
  ...(live && { live }),
})

/** "Who invented the umbrella?" and "The weather was awful" want no forecast. */
function asksForWeather(message: string): boolean {
  const { marks, known } = said(message)
  const isOfNow = marks.has('when') || marks.has('time')
  if (known < 0.5) return true
  if (marks.has('sky')) return isOfNow || /[?？]/.test(message)
  // "Il va faire combien demain ?" names nothing of it.
  return marks.has('wear') ? isOfNow || marks.has('own') : isOfNow && isAsked(message)
}

/** What the last answer rests on. One to a mere "Thanks" changes no subject. */
function lastLookUp({ messages }: Pick<Chat, 'messages'> = { messages: [] }): LiveAsk | undefined {
  const isMeant = (message: Message, at: number) => isAnswer(message) && !saysThanks(messages[at - 1]?.content ?? '')
  return messages.findLast(isMeant)?.lookedUp
}

/** A thanks or a question in between doesn't end a talk about London. */
const recent = 6

/** "How's the weather there?", and not "Is there rain tomorrow?" A mail may have named the town, which only a model can tell. */
const pointsThere = saying('overThere')

/** The town that a talk is about goes before the user's own, unless they say that they mean where they are. */
function townOf(place: string, clause: string, chat?: Chat): string {
  if (isHome.test(place) || (!place && (says(clause, 'near') || here.test(clause)))) return ''
  const before = chat?.messages.slice(-recent).findLast(({ lookedUp }) => lookedUp?.city)?.lookedUp?.city
  return place || before || ''
}

/** "And in Vienna?" and "Und morgen?" go on from the weather in Graz. Whoever was asked for the town names it alone. */
function goingOn({ onPage = '', name = onPage, goes = '' }: Found, chat?: Chat): LiveAsk | null {
  const before = lastLookUp(chat) ?? townAskedFor(nameIn(name), chat)
  const goesOn = goes !== '' || before?.city === '' || /呢/.test(name)
  if (before?.city === undefined || !goesOn || asksForLanguage(`in ${nameIn(name)}`)) return null
  const words = nameIn(name).replace(inPlace, '').replace(/呢/, '')
  const { pieces } = said(words)
  // "And here?" leads back to where the user lives.
  if (pieces.length <= 2 && (here.test(words) || isHome.test(words)))
    return { ...before, before: before.city, city: '' }
  if (
    pieces.length > 0 &&
    pieces.every(({ marks }) => ['time', 'when', 'later'].some((mark) => marks.has(mark as Mark)))
  ) {
    return { ...before, type: before.type === 'clock' ? 'clock' : kindOfWeather(words) }
  }
  const isName =
    pieces.length > 0 &&
    pieces.length <= 3 &&
    (isNew(pieces) || (leadsIn.test(`${goes} ${nameIn(name)}`) && beginsPlace(pieces[0]!, words)))
  return isName ? { ...before, before: before.city, city: words } : null
}

/** "Leeds", two messages after "Which town are you in?" */
function townAskedFor(name: string, chat?: Chat): LiveAsk | undefined {
  const isTown =
    /^\p{L}{4,}(?:[ -]\p{L}+)?$/u.test(name) && !/^(?:ha|he|hm|oh|lol)/i.test(name) && isNew(said(name).pieces)
  if (!isTown || /[?？]\s*$/.test(latestAnswer(chat)?.content ?? '')) return undefined
  return stillAsked(
    chat,
    ({ lookedUp }) => lookedUp?.city === '',
    ({ lookedUp }) => lookedUp !== undefined,
  )?.lookedUp
}

const inPlace = new RegExp(`^(?:(?:${sayingOf('inPlace')})\\s+|那\\s*)`, 'i')
/** "And in" says that a place follows. */
const leadsIn = new RegExp(`^\\S+\\s(?:${sayingOf('inPlace')})\\s|^那`, 'i')
const isNew = (pieces: readonly Piece[]) => pieces.every(({ marks }) => marks.size === 0)

/** "And Apple?", after the share price of Tesla */
function nextShare({ name = '', goes }: Found, chat?: Chat): LiveAsk | null {
  const { pieces } = said(name)
  const isShare = goes !== undefined && lastLookUp(chat)?.type === 'share'
  return isShare && pieces.length <= 3 && isNew(pieces) ? { type: 'share', q: name } : null
}

/** "Show me what a capybara looks like": a picture that was found tells it, and not one that is made up. */
const asksForLooks = saying('looksLike')

const ofMedia = (name: PatternName) => new RegExp(eachSayingOf(name), 'iu')
const media: readonly [words: RegExp, type: LiveAsk['type']][] = [
  [ofMedia('ofLyrics'), 'lyrics'],
  [ofMedia('ofVideos'), 'youtube'],
  [ofMedia('ofPictures'), 'image_search'],
  [ofMedia('ofWiki'), 'wiki'],
  [ofMedia('ofFilms'), 'movie'],
]

const madeBy = new RegExp(`\\s(?:${sayingOf('madeBy')})\\s`, 'i')
function mediaAsk({ what = '', way = '', media: word = way }: Found): LiveAsk | null {
  const type = media.find(([words]) => words.test(word))?.[1]
  const [title = '', artist = ''] = nameIn(what)
    .split(madeBy)
    .map((name) => name.replace(/^["“„«]|["”“»]$/g, ''))
  if (!type || !title) return null
  return type === 'lyrics' ? { type, title, artist } : { type, q: nameIn(what) }
}

/** Something is to be done there, or it stands in what is to be written. */
const work: readonly Mark[] = ['put', 'keep', 'remind', 'watch', 'know', 'make']

/** Also "paper.com/strike", as people type it. */
function pagesNamed(clause: string): string[] {
  const urls = urlsSaid(clause)
  const sites = said(clause).pieces.flatMap(({ marks, text }) => (marks.has('site') ? text : []))
  return urls.length > 0 ? urls : sites.filter((site) => /^[\w-]+(?:\.[\w-]+)+\/\S/.test(site))
}

/** "Tell me if lakes.example/ice changes", and not "the changes on lakes.example/ice" */
function tellsOfChange(clause: string): boolean {
  const pieces = said(clause).pieces.filter((piece) => !is(piece, 'article', 'sheet', 'page'))
  return pieces.some((piece, at) => is(piece, 'changes') && [at - 1, at + 1].some((next) => is(pieces[next], 'site')))
}

/** "It's online, the link is meet.example/abc" tells where something else is. "What is meet.example/abc?" asks. */
function tellsAddress(clause: string): boolean {
  const { pieces } = said(clause)
  const at = pieces.findIndex((piece) => is(piece, 'site'))
  const isBehindIs = at > 1 && is(pieces[at - 1], 'tells') && !is(pieces[at - 2], 'asks', 'end')
  return isBehindIs && !/[?？]/.test(clause)
}

/** The page that a message asks about, or names alone. Where it asks about several, the first: all are read with it. */
function pageIn(clause: string): string | null {
  const named = pagesNamed(clause)
  const [written = ''] = named
  const url = written && normalizeUrl(written)
  const rest = named.reduce((left, page) => left.replace(page, ' '), clause).trim()
  // Whoever says "open", or in which browser, wants to have it there.
  if (!url || (named.length > 1 && !rest) || (rest && says(rest, 'open')) || browserChoiceIn(clause)) return null
  if (tellsAddress(clause)) return null
  const isForLater = says(rest, 'remind', 'alarm', 'put', 'keep') || tellsOfChange(clause)
  const isOfPrice = productAsk(clause) !== null && !isToldAsOrder(clause)
  return !rest ||
    ((isAsked(clause) || isOfPrice) && !says(rest, ...work) && !tellsOfChange(clause)) ||
    (says(rest, 'words', 'read') && !isForLater)
    ? url
    : null
}

const playsMedia =
  /^https?:\/\/(?:(?:www|m|music|vm|vt)\.)?(?:youtube|youtu|tiktok|instagram|facebook|fb|twitter|x|vimeo|soundcloud)\.(?:com|be|watch)\/./i

const wantsFile = saying('toDownload')

/** The page with a video or a song that a message names. */
function mediaPageIn(clause: string): string {
  const [url = '', ...others] = urlsSaid(clause)
  return others.length === 0 && playsMedia.test(url) ? url : ''
}

/** There are towns of that name. */
const isHome = sayingOnly('atHome')
const here = saying('here')

const ofSun = new RegExp(`(?:${sayingOf('theSun')})[\\s?]*$`, 'iu')
const oughtTo = saying('oughtToBe')

/** "At which temperature?", and right after a recipe "How hot?" too: neither names a day, a place or rain. */
const asksAtWhich = sayingFirst('atWhich', `(?:(?:${sayingOf('and')}|ok(?:ay)?,?) )?`)
const isGoingOn = (clause: string, { messages }: Pick<Chat, 'messages'> = { messages: [] }): boolean =>
  messages.some(isAnswer) &&
  lastLookUp({ messages })?.type === undefined &&
  /[?？]/.test(clause) &&
  said(clause).pieces.length < 4 &&
  said(clause).pieces.every((piece) => ofHeat.test(piece.text) || is(piece, 'asks', 'price', 'and', 'end'))
const ofHeat = sayingOnly('heat')

/** "Sind schon draußen" and "Is freezing" tell it. Whoever asks says who: "Is it freezing". */
function leavesOutWho(clause: string): boolean {
  const [first, ...rest] = said(clause).pieces
  const next = rest.find((piece) => is(piece, 'article', 'it') || !is(piece, 'little', 'urges', 'again'))
  return !/[?？]/.test(clause) && is(first, 'tells') && !is(first, 'article') && is(next, 'sky', 'when', 'time')
}

/** "Hace calor" tells it, "Wetter" and "Weather in Graz" ask. */
function isForecast({ place }: Found, clause: string, chat?: Chat): boolean {
  if (!says(clause, 'when', 'time', 'near') && (asksAtWhich.test(clause) || isGoingOn(clause, chat))) return false
  // "Where is my umbrella?" is no matter of the weather.
  if (says(clause, 'wear') && says(clause, 'where')) return false
  // "How hot should it be for pizza?" is asked of an oven, and "How hot is the sun?" of no day.
  if (!says(clause, 'wear') && (oughtTo.test(clause) || ofSun.test(clause))) return false
  // "The weather hourly, please" may mean that it is to be told each hour.
  if (says(clause, 'every') && !/^(?:the )?hourly (?:weather|forecast)/i.test(clause)) return false
  if (says(clause, 'beyond') || (says(clause, 'own') && !says(clause, 'wear'))) return false
  if (leavesOutWho(clause)) return false
  // "What's his temperature now?" is asked of a sick child.
  if (!says(clause, 'wear') && ofSomebody(clause)) return false
  return isAsked(clause) || place !== '' || says(clause, 'when', 'time', 'near') || said(clause).pieces.length === 1
}

/** Also "example.com": nobody types more when something is down. What a site is called alone may be a company as well. */
function addressesToTry(clause: string): string[] {
  const urls = urlsSaid(clause)
  const sites = said(clause).pieces.filter(({ marks, text }) => marks.has('site') && text.includes('.'))
  return urls.length > 0 ? urls : sites.map(({ text }) => normalizeUrl(text))
}

/** Whether one of these services is connected and may know more of it than the web. */
function isForService(clause: string, services: readonly string[] = Object.keys(state.connectors76)): boolean {
  const connected = services.filter((id) => state.connectors76[id]?.state === 'connected')
  const tiles = connected.map((id) => ({ id, name: id }))
  return servicesMeant(clause, tiles).length > 0
}

/** "Search my notes for pizza", "Search my page's messages" and "Look for the mails from Ben" look for nothing on the web. */
const isOwn = (clause: string) =>
  isOfOwnWords(clause) ||
  says(clause, 'chats', 'talk', 'inbox') ||
  (says(clause, 'own') && says(clause, 'notes', 'stored', 'mail', 'heard', 'calendar')) ||
  ((says(clause, 'own', 'mail') || namesOutside(clause)) && isForService(clause))

/** "What was the plumber's phone number?", where the user has kept one: a model knows whose it is, or looks it up. */
const mayBeKept = (clause: string) =>
  says(clause, 'contact') && [...state.facts, ...state.notes74.map(({ text }) => text)].some((text) => phone.test(text))
const phone = /(?<!\d)\+?\d(?:[\s()./-]{0,2}\d){7,14}(?!\d)/

/** "Set the table for eight" and "Open BBC News" want something done. */
function ordersMore(clause: string): boolean {
  const first = firstWord(clause)
  return isToldAsOrder(clause) && !['search', 'show', 'tell', 'read'].some((mark) => first?.marks.has(mark as Mark))
}

/** "When does the library close?" and "Did Liverpool win?": people leave out the hours and the results that they mean. */
const asksNews = saying('asksNews')

/** "What are you doing right now?" asks nobody on the web. */
const asksApp = sayingFirst('asksYou')

/** Another thing each day, and nothing that the user does or wants written. */
function isFresh(clause: string): boolean {
  const isOfNews = asksNews.test(clause)
  const { marks, pieces } = said(clause)
  const isOther = (
    ['remind', 'alarm', 'put', 'keep', 'know', 'count', 'watch', 'make', 'every', 'own', 'stored', 'accounts'] as const
  ).some((mark) => marks.has(mark))
  if (
    !(marks.has('fresh') || isOfNews) ||
    isOther ||
    asksApp.test(clause) ||
    // "What's her flight number?" is asked of what was said before.
    (!isOfNews && ofSomebody(clause)) ||
    ordersMore(clause) ||
    marks.has('words') ||
    sitesIn(clause).length > 0 ||
    isForService(clause, askedFirst)
  )
    return false
  return isOfNews || isQuestion(clause) || (!/[.!]\s*$/.test(clause) && isHeading(pieces))
}

/**
 * "Opening hours Louvre" and "Bundesliga table" are typed to be looked up. "Results came back fine" and "last day of work" tell
 * something, and nobody's results are for a search engine: of what is no question, a model knows which it is.
 */
function isHeading(pieces: readonly Piece[]): boolean {
  const isTopic = ({ text, marks }: Piece) => marks.has('fresh') && (/\s/.test(text) || topics.test(text))
  const isOfTalk = (piece: Piece) =>
    !is(piece, 'fresh', 'time', 'when', 'near', 'venue', 'little') && (piece.marks.size > 0 || mood.test(piece.text))
  const telling = pieces.filter((piece) => !is(piece, 'time', 'when', 'little'))
  return pieces.some(isTopic) && telling.length <= mostOfHeading && !pieces.some(isOfTalk)
}
const mostOfHeading = 4
/** The others are of a user's own life as well: results, traffic, a schedule, the last one. */
const topics = sayingOnly('newsTopic')
const mood = sayingOnly('mood')

/** "Opening hours?" after the phone number of the city hall: they are those of the same place. */
function wholeQuery(what: string, chat?: Chat): string {
  const isDetail = ({ marks }: Piece) => marks.has('venue') || marks.has('contact')
  const { pieces } = said(what)
  const before = lastLookUp(chat)
  const isBare = pieces.some(isDetail) && pieces.every(({ marks }) => marks.size > 0) && !says(what, 'near')
  if (!isBare || before?.type !== 'web_search' || !before.q) return what
  const subject = said(before.q)
    .pieces.filter((piece) => !isDetail(piece) && !piece.marks.has('asks') && !piece.marks.has('end'))
    .map(({ text }) => text)
  return `${what.replace(/[\s?？]+$/, '')} ${subject.join(' ')}`
}

const whatHour = new RegExp(`^(?:${sayingOf('whatHour')})\\s|${signsOf('whatHour')}`, 'iu')
/** "What time is it", and not "all the time". "What time is it then?", right after a visit was moved, asks for that of the visit. */
function asksHour(clause: string): boolean {
  const { pieces } = said(clause)
  const last = pieces.findLast((piece) => !is(piece, 'end'))
  return !is(last, 'and') && pieces.some((piece) => is(piece, 'clock') && whatHour.test(piece.text))
}

/** "What day is it?" may be asked of the concert that was spoken of. */
const isOfCalendar = (clause: string, chat?: Chat) => says(clause, 'when', 'time') || !chat?.messages.some(isAnswer)

/** "What's the date tomorrow?" */
function dayAsked(clause: string): 'now' | 'tomorrow' | 'yesterday' {
  const today = partsIn(Date.now(), userZone())
  const isYesterday = periodIn(clause, today)?.from === dayText(addDays(today, -1))
  return isYesterday ? 'yesterday' : timeIn(clause)?.said.plusDays === 1 ? 'tomorrow' : 'now'
}

/** "In Miami until Sunday" */
const leadsToDay = new RegExp(`(?:^|\\s+)(?:${sayingOf('untilDay')})$`, 'iu')

const betweenPlaces = new RegExp(`\\s(?:${sayingOf('and', 'or')})\\s`)

const reads = () => true
/** A word of small letters with an option behind it. */
const commandLike = /(?<!\S)[a-z][\w.]* --?[a-z]/
const isOnline = (_: Found, clause: string) => !says(clause, 'offline')

const thorough = saying('thorough')

/** Of `python3 -c "print(1)"`, what the user has typed. */
const codeIn = (command: string): string | undefined =>
  /^(?:python3?|node|ruby|perl|php) -[cer] (["'])([\s\S]+)\1$/.exec(command)?.[2]

export const wishes: Wish[] = [
  ...docsWishes,
  {
    name: 'weather',
    told: { place: 'place, or nothing', time: 'day' },
    isCommon: true,
    signs: ['sky when', 'sky time', 'sky amount', 'sky asks', 'wear when', 'wear time', 'wear own'],
    sure: [
      '= sky when time hourly alert later near place ?',
      '= wear when time hourly near place ?',
      '= sky tell when time hourly alert near place',
      'goes name',
      'goes onPage',
      'name',
    ],
    isSure: (found, clause, chat) =>
      (found.name ?? found.onPage) === undefined
        ? isForecast(found, clause, chat) && !(pointsThere.test(clause) && !townOf('', clause, chat))
        : goingOn(found, chat) !== null,
    isMeant: (_, message) => asksForWeather(message),
    reads,
    order: (found, clause, chat) => {
      const place = (found.place ?? '').replace(leadsToDay, '')
      const next = (found.name ?? found.onPage) === undefined ? null : goingOn(found, chat)
      const cities = townOf(place, clause, chat).split(betweenPlaces)
      const type = kindOfWeather(clause)
      const isGuess = place !== '' && clause.startsWith(place)
      return question(clause, next ? [next] : cities.map((city) => ({ type, city, ...(isGuess && { isGuess }) })))
    },
  },
  {
    name: 'reachable',
    told: { site: 'address that may be down' },
    signs: ['site up asks'],
    sure: ['= up site words ?', '= up site words'],
    isSure: (_, clause) => addressesToTry(clause).length > 0,
    isMeant: (_, message) => says(message, 'site'),
    reads,
    order: ({ site = '' }, clause) => {
      const known = addressesToTry(clause)
      const asked = known.length > 0 ? known : [normalizeUrl(site)]
      // One that confirms or ends something has done so by that: whether the site is up its front page tells as well.
      const tried = asked.map((url) => (tellsDeed(url) || carriesKey(url) ? new URL('/', url).href : url))
      const live = tried.map((url): LiveAsk => ({ type: 'http_check', url }))
      return question(clause, live)
    },
  },
  {
    name: 'download',
    told: { site: 'address of a video or song to get as a file' },
    isThere: () => hasService('ostrel'),
    signs: ['site onsite'],
    sure: ['*'],
    isSure: (_, clause) =>
      mediaPageIn(clause) !== '' && (wantsFile.test(clause) || says(clause, 'fetch')) && !isNegated(clause),
    reads,
    makes: () => true,
    order: ({ site }, clause) => question(clause, [{ type: 'download', url: mediaPageIn(clause) || site }]),
  },
  {
    name: 'joke',
    told: { joke: 'joke or fact: a new one of these' },
    isThere: () => hasService('ostrel') || hasService('broken'),
    signs: ['joke', 'curio'],
    sure: ['= joke please words tell', '= curio please words tell'],
    reads,
    order: ({ joke = '' }, clause) =>
      question(clause, [{ type: says(clause, 'curio') || joke.includes('fact') ? 'fact' : 'joke', isGuess: true }]),
  },
  {
    name: 'page',
    brief: '',
    told: { site: 'address of a page to read' },
    signs: ['site asks', 'site read', 'site words'],
    sure: ['*'],
    // An address that is to become a QR code may not be online yet.
    isSure: (_, clause) => pageIn(clause) !== null && !says(clause, 'watch', 'qr'),
    reads,
    order: ({ site }, clause) => ({
      intent: 'url_read',
      url: pageIn(clause) ?? site,
      ...(productAsk(clause) && { browser: { productCheck: true } }),
    }),
  },
  {
    name: 'repository',
    told: { what: 'owner/name of a project on GitHub' },
    sure: ['*'],
    isSure: (_, clause) => isOnline({}, clause) && isAsked(clause) && projectIn(clause) !== null,
    reads,
    order: ({ what }, clause) => question(clause, [projectIn(clause) ?? { type: 'github', input: what }]),
  },
  {
    name: 'price',
    told: { what: 'amounts and currencies, a coin, an index or a share' },
    isNear: (_, message) => namesTraded(message),
    signs: ['share', 'stocks price', 'stocks when'],
    isMeant: ({ what = '' }, message) =>
      pricesIn(what).length > 0 ||
      says(message, 'share', 'amount') ||
      (isQuestion(message) && says(message, 'price')) ||
      said(message).known < 0.5,
    sure: ['goes name', '*'],
    isSure: (found, clause, chat) =>
      found.name === undefined
        ? isOnline({}, clause) && (pricesIn(clause).length > 0 || shareIn(clause) !== null)
        : nextShare(found, chat) !== null,
    reads,
    order: ({ what = '', ...next }, clause, chat) => {
      const share = nextShare(next, chat)
      if (share) return question(clause, [share])
      const found = [pricesIn(clause), pricesIn(what)].find(({ length }) => length > 0)
      const isTraded = says(clause, 'share', 'stocks') || said(clause).known < 0.5
      const named = shareIn(clause) ?? (isTraded ? ({ type: 'share', q: what } as const) : null)
      // "What does a haircut cost?" stands on the web alone.
      return question(clause, found ?? (named ? [named] : undefined))
    },
  },
  {
    name: 'clock',
    told: { place: 'place whose time is wanted' },
    signs: ['clock', 'date'],
    sure: ['= clock place ?', '= clock place', '= date when time'],
    isSure: ({ place }, clause, chat) =>
      says(clause, 'date') ? isOfCalendar(clause, chat) : place !== '' || asksHour(clause),
    reads,
    // Where the user is, the device knows it.
    order: ({ place }, clause) =>
      place
        ? question(clause, [{ type: 'clock', city: place }])
        : { intent: 'datetime', datetime: { which: dayAsked(clause) } },
  },
  {
    name: 'media',
    told: { way: 'lyrics, videos, pictures, film or encyclopedia', what: 'title or topic' },
    signs: ['media'],
    isNear: (_, message) => asksForLooks.test(message),
    sure: ['show? media what', 'search media what', 'search what media'],
    isSure: (found) => mediaAsk(found) !== null && !says(found.what ?? '', 'own'),
    reads,
    order: (found, clause) => question(clause, [mediaAsk(found) ?? { type: 'web_search', q: found.what }]),
  },
  {
    name: 'research',
    told: { what: 'what to look into for some minutes' },
    signs: ['research'],
    isNear: (_, message) => thorough.test(message),
    // It takes minutes, and a quick look-up answers most questions.
    isMeant: (_, message) => says(message, 'research') || thorough.test(message),
    sure: ['*'],
    isSure: (_, clause) => researchTopic(clause) !== null && !says(clause, 'offline', 'before', 'away'),
    reads,
    isLong: true,
    order: () => ({ intent: 'question', research: true }),
  },
  {
    name: 'search',
    told: { what: 'what to look up online' },
    isCommon: true,
    signs: ['fresh', 'search', 'price'],
    isNear: (chat, text) => lastLookUp(chat) !== undefined && isAsked(text) && text.length <= 80,
    sure: ['search what', '*'],
    // "What are its opening hours?" has to be put into other words first.
    isSure: ({ search, what = '' }, clause) =>
      // "Schedule a meeting on Tuesday at 3" is no question for a schedule.
      isOnline({}, clause) &&
      !says(clause, 'there') &&
      !ordersPlan(clause) &&
      // "A picture of a village at sunset" asks for no hour.
      !says(clause, 'picture', 'draw') &&
      (search ? what !== '' && !isOwn(clause) : isFresh(clause) && !mayBeKept(clause) && !mayBeLogged(clause)),
    isTool: true,
    reads,
    order: ({ what = '' }, _, chat) => question(wholeQuery(what, chat)),
  },
  {
    name: 'command',
    brief: '',
    told: { command: 'command that the user has typed, to run it' },
    isThere: () => !whyNoCommands(),
    isNear: (_, message) => commandLike.test(message) && !refusesToRun(message),
    // A model makes up none. What was typed is shown before it runs.
    isPossible: ({ command = '' }, message) =>
      command !== '' && message.includes(codeIn(command) ?? command) && !refusesToRun(message),
    reads,
    order: ({ command }) => ({ intent: 'terminal_command', terminal: { command, source: 'message' } }),
  },
  ...madeWishes,
]
