import { withoutFormWish } from '#rules/asks/form-wishes'
import { asksOfNow, ordersOther, speaksOfSelf } from '#rules/asks/fresh-asks'
import { ands, articles, fillers, links, markets, money, placeWords } from '#rules/asks/live-words'
import { inTheTown } from '#rules/asks/nearby-asks'
import { anyOf, escapePattern, listed } from '#rules/phrases'
import { numberOf } from '#rules/records/amounts'
import { oneLine } from '#rules/text'

/** What one service answers better than a search of the web: a row of the tools, and what it takes. */
export interface LiveAsk {
  type:
    | ('weather' | 'weather-forecast' | 'weather-hourly' | 'weather-alerts')
    | ('clock' | 'crypto' | 'share' | 'exchange' | 'github')
    | ('image_search' | 'wiki' | 'movie' | 'lyrics' | 'http_check' | 'fetch_json')
    | ('youtube' | 'sports' | 'download' | 'joke' | 'fact')
    | 'web_search'
  /** Nothing where the place is the user's own. */
  city?: string
  /** The town that was spoken of before: "And skiing?" names none, but who knows all towns? */
  before?: string
  coin?: string
  q?: string
  input?: string
  url?: string
  title?: string
  artist?: string
}

const weather = anyOf(
  `compare, vergleiche, compara, warmer, colder, hotter, wärmer, kälter, más calor, más frío, weather, forecast, rain, raining, rainy, snow, snowing, sunny, temperature, temperatures, umbrella, jacket, coat, cold, warm, hot, warnings, warning,
  alerts, alert, severe, wetter, wettervorhersage, vorhersage, regnet, regnen, regen, schneit, schneien, schnee, sonnig, temperatur,
  temperaturen, regenschirm, schirm, jacke, mantel, kalt, heiß, clima, pronóstico, tiempo, llover, llueve, lloverá, lluvia, nevar, nieva, paraguas, frío, frio,
  calor, météo, temps, pleuvoir, pleut-il, pleuvra, pluie, neige, neiger, parapluie, température, meteo, piove, pioverà, nevica, previsioni,
  previsão, chover, chove, chuva, weer, weerbericht, regent, regenen`,
  'gi',
)
/** One of these alone says what is wanted; the others are said of much else. */
const surelyWeather = anyOf(
  `weather, will it rain, is it raining, going to rain, will it snow, is it snowing, umbrella, how cold is it, how warm is it, how hot is it,
  wetter, wettervorhersage, regnet es, es regnen, schneit es, es schneien, regenschirm, wie kalt ist es, wie warm ist es,
  qué tiempo hace, qué tiempo hará, el tiempo en, clima, va a llover, llueve, lloverá, paraguas, météo, temps fait-il, va-t-il pleuvoir,
  pleut-il, parapluie, meteo, che tempo fa, piove, pioverà, previsão do tempo, vai chover, weerbericht, het weer`,
  'i',
)
/** "Do I need a jacket?", "Wird es morgen regnen?": the words alone are said of much else, and stand apart from each other. */
const surelyAsksWeather =
  /^tiempo en |\d+[- ]day forecast|(?<!\p{L})(?:(?:will|is) it (?:going to )?(?:be |get )?(?:\p{L}+ )?(?:rain(?:ing|y)?|snow(?:ing|y)?|sunny|cold|warm|hot|warmer|colder|hotter) (?:today|tonight|tomorrow|on|this|in|outside)|how (?:cold|warm|hot) will it (?:be|get)|(?:do|will) (?:i|we) need (?:a |an |my |our )?(?:\p{L}+ )?(?:jacket|coat|umbrella)(?=\W*$| (?:today|tonight|tomorrow|this|on|in|here|outside|later|now)(?!\p{L}))|(?:wird|soll) es (?:[\p{L}\d]+ ){0,4}(?:regnen|schneien|sonnig|kalt|warm|heiß)(?=[\s?.!]*$| in )|wie (?:kalt|warm|heiß) wird es|^(?:wo )?ist es (?:[\p{L}\d]+ ){0,3}(?:wärmer|kälter|kalt|warm|heiß|sonnig)(?=,? in \p{Lu}|\W*$)|brauch(?:e|en)? (?:ich|wir) (?:\p{L}+ ){0,4}(?:jacke|mantel|schirm|regenschirm)(?=\W*$| (?:heute|morgen|in|am|mitnehmen)(?!\p{L}))|(?:har[áa]|hace) (?:\p{L}+ )?(?:fr[íi]o|calor|sol)(?=\W*\?| (?:hoy|mañana|en (?!mi |la |el |casa))[^.!]*$)|(?:necesito|llevo|necesitaré) (?:un |una |el |la )?(?:chaqueta|abrigo|paraguas)(?=\W*$| (?:hoy|mañana|en|esta)(?!\p{L})))(?!\p{L})/iu
const weatherElsewhere =
  /(?:天气|天氣)(?:预报|預報)?|天気(?:予報)?|下雨|下雪|(?:需要|要不要|用|要)?(?:带|帶)(?:雨)?(?:伞|傘)|气温|氣溫|気温|날씨|погода/
const hourly = anyOf(
  `hourly, hour by hour, tonight, this morning, this afternoon, this evening, later today, next hours, tomorrow morning, tomorrow afternoon,
  tomorrow evening, tomorrow night, stündlich, heute vormittag, heute nachmittag, heute abend, heute nacht, morgen früh, morgen vormittag,
  morgen nachmittag, morgen abend, at night, night, evening, afternoon, abends, nachts, por la noche, por la tarde, esta tarde, esta noche, mañana por la mañana, mañana por la tarde, ce soir, cet après-midi, stasera`,
  'i',
)
/** "And the wind?" is told by the same data. */
const partOfWeather = anyOf(
  `wind, windy, sun, sunshine, snow, rain, temperature, temperatures, how warm, how cold, minimum, maximum, celsius, fahrenheit, sonne, schnee, regen,
  temperatur, temperaturen, wie warm, wie kalt, windig, danach, viento, sol, nieve, lluvia, temperatura`,
  'i',
)
const alerts = anyOf('weather alert, weather alerts, weather warning, weather warnings, severe weather', 'i')
const ahead = anyOf(
  `forecast, tomorrow, weekend, week, next days, monday, tuesday, wednesday, thursday, friday, saturday, sunday, morgen, übermorgen,
  wochenende, woche, vorhersage, wettervorhersage, montag, dienstag, mittwoch, donnerstag, freitag, samstag, sonntag, mañana, semana,
  pronóstico, lunes, martes, miércoles, miercoles, jueves, viernes, sábado, sabado, domingo, manana, demain, week-end, semaine, domani, settimana, amanhã, day after, day before, tag danach, tag darauf, tag drauf, día siguiente, día después, dia siguiente, lendemain`,
  'i',
)
const aheadElsewhere = /明天|后天|後天|周末|週末|本周|下周|星期|礼拜|禮拜|周[一二三四五六日]|明日|今週|来週|내일|завтра/

const timeOf = 'what time is it, what time is it now, time, wie spät ist es, wie viel uhr ist es, uhrzeit, uhr, spät'
const clock = anyOf(`${timeOf}, qué hora es, hora, quelle heure est-il, che ore sono, che ora è, que horas são`, 'gi')
const surelyClock =
  /(?<!\w)(?:what(?:'s| is) the (?:current |local )?time|what time is it|(?:current|local) time|^time|wie spät ist es|wie viel uhr ist es|uhrzeit|qué hora es|quelle heure est-il|che ore sono|che ora è|que horas são|hoe laat is het)(?: now| right now| gerade| jetzt| ahora| maintenant| adesso| agora)? (?:in|en|à|au|a|em|no) /i
const clockElsewhere = /几点|幾點|何時/

/** What stands around a name in languages without blanks. */
const particles =
  /今晚|上午|下午|晚上|早上|^那(?!曲)|现在|現在|今天|今日|明天|明日|后天|後天|昨天|[这這本下]?(?:周末|週末|(?:星期|礼拜|禮拜|周|週)[一二三四五六天日])|我|会不会|會不會|怎么样|怎麼樣|如何|是多少|多少|什么|教えて|ですか|でしょうか|[在今的の会會嗎吗呢了是啊は？?。、，\s]/g

const price = anyOf(
  `price, worth, cost, costs, rate, value, how much, kurs, preis, steht, wert, kostet, wie viel, wie hoch, precio, vale, cuesta, cotización,
  cuánto, está, cours, prix, vaut, combien, prezzo, quanto, preço, cotação, koers, prijs`,
  'i',
)
const priceElsewhere = /价格|價格|多少|价钱|価格|いくら|가격|얼마|курс|цена|сколько/
const coins: readonly (readonly [RegExp, string])[] = [
  [/(?<!\w)(?:bitcoins?|btc)(?!\w)|比特币|ビットコイン|биткоин/i, 'btc'],
  [/(?<!\w)(?:ethereum|ether|eth)(?!\w)|以太坊/i, 'eth'],
  [/(?<!\w)(?:[Ss]olana|SOL)(?!\w)/, 'sol'],
  [/(?<!\w)(?:dogecoin|doge)(?!\w)/i, 'doge'],
  [/(?<!\w)xrp(?!\w)/i, 'xrp'],
  [/(?<!\w)bnb(?!\w)/i, 'bnb'],
  [/(?<!\w)(?:[Cc]ardano|ADA)(?!\w)/, 'ada'],
]

const share = anyOf(
  `share, stock, shares, price, aktienkurs, börsenkurs, kurs, aktie, aktien, precio, acciones, acción, cotización, cours, l'action,
  action, prezzo, azioni`,
  'gi',
)
const surelyShare =
  /(?<!\w)(?:share|stock) price(?!\w)|^(?:tesla|apple|nvidia|amazon|microsoft|google|alphabet|meta|netflix|amd|intel|palantir|disney|boeing) (?:stock|shares)(?: (?:today|now))?\W*$|aktienkurs|börsenkurs|(?<!\p{L})aktie(?!\p{L})|precio de las? acci|cotización de|cours de l'action|股价|股價|株価/iu

/** What has been known for long, is over, or is to be written needs no service. */
const otherwise = anyOf(
  `why, difference, mean, means, meaning, define, explain, should, how to, how do, how does, history, write, poem, story, song, lyrics, joke, translate,
  code, script, function, app, widget, remind, warum, unterschied, bedeutet, erkläre, erklär, schreib, schreibe, gedicht, geschichte, übersetze,
  soll ich, erinnere, por qué, significa, explica, escribe, poema, traduce, pourquoi, explique, écris, traduis, perché, scrivi, yesterday,
  gestern, ayer, hier soir, last, letzte, letzten, was the, war das, christmas, easter, new year, weihnachten, ostern, silvester, navidad,
  noël, natale, cold weather, hot weather, warm weather, bad weather, war, waren, hizo, our, unser, unsere, mars, venus, jupiter, forgot, lost, vergessen, verloren, mache ich, every, jeden, jede, cada, chaque, keep an eye`,
  'i',
)
const otherwiseElsewhere = /每天|区别|區別|觉得|覺得|写|寫|翻译|翻譯|解释|解釋|昨天|昨日|書いて|訳して/

const longest = 120

/** Several where more than one place is named, none where the web is to be searched or nobody to be asked. */
export function liveAsks(text: string): LiveAsk[] {
  const message = plain(text)
  if (!message || message.length > longest) return []
  if ([ordersOther, otherwise, otherwiseElsewhere].some((words) => words.test(message))) return []
  for (const read of [clockAsks, weatherAsks, moneyAsks, coinAsks, marketAsks, shareAsks, repositoryAsks]) {
    const asks = read(message)
    if (asks.length > 0) return asks
  }
  return []
}

const plain = (text: string) => withoutFormWish(oneLine(text).replaceAll('’', "'"))

/** "In an hour", "time in a bottle" */
const notPlace = /(?<!\p{L})in (?:an?|one|einer|eine|\d+)(?!\p{L})/iu

function clockAsks(message: string): LiveAsk[] {
  if ((!surelyClock.test(message) && !clockElsewhere.test(message)) || notPlace.test(message)) return []
  return (placesIn(message, clock, clockElsewhere) ?? []).map((city) => ({ type: 'clock', city }))
}

function weatherAsks(message: string): LiveAsk[] {
  if (![surelyWeather, surelyAsksWeather, weatherElsewhere].some((words) => words.test(message))) return []
  // Whoever goes on about the weather in sentences makes small talk.
  const places = /!$|(?<!\bst)[.!]\s+\S/i.test(message) ? null : placesIn(message, weather, weatherElsewhere)
  const type = kindOfWeather(message)
  return (places?.length === 0 ? [''] : (places ?? [])).map((city) => ({ type, city }))
}

function kindOfWeather(message: string): LiveAsk['type'] {
  if (alerts.test(message)) return 'weather-alerts'
  if (hourly.test(message) || /今晚|上午|下午|晚上|早上/.test(message)) return 'weather-hourly'
  return ahead.test(message) || aheadElsewhere.test(message) ? 'weather-forecast' : 'weather'
}

function coinAsks(message: string): LiveAsk[] {
  const wantsPrice = price.test(message) || priceElsewhere.test(message)
  return wantsPrice && message.split(' ').length <= 10 ? coinNamed(message) : []
}

const marketNames = markets.map(([symbol, , names]) => {
  const words = listed(names).sort((one, other) => other.length - one.length)
  return { symbol, pattern: new RegExp(`(?<![\\w&])(?:${words.map(escapePattern).join('|')})(?![\\w&])`, 'gi') }
})
const aboutMarkets = anyOf(
  `doing, index, indices, market, price, points, level, close, closing, up, down, per, ounce, barrel, live, stand, punkte, index, kurs, unze,
  índice, bolsa, cotiza, puntos, cours, indice, performing, perform, live`,
  'gi',
)

/** A definition, and not its worth. */
const asksWhatItIs =
  /^(?:what is|what's|was ist|qué es|什么是) (?!.*(?:price| at\W*$| doing))(?:the |der |el )?[\p{L}\s&]+\d*\W*$/iu

/** "How is the DAX doing?" */
function marketAsks(message: string): LiveAsk[] {
  if (asksWhatItIs.test(message) && !asksOfNow(message)) return []
  const found = marketNames.filter(({ pattern }) => message.search(pattern) >= 0)
  const rest = found.reduce((text, { pattern }) => text.replace(pattern, ' '), message).replace(aboutMarkets, ' ')
  const others = rest.replace(particles, ' ').match(/[\p{L}']+/gu) ?? []
  const isAll = others.every((word) => isLittle(word.toLowerCase()))
  return isAll ? found.slice(0, 3).map(({ symbol }) => ({ type: 'share', q: symbol })) : []
}

function shareAsks(message: string): LiveAsk[] {
  return surelyShare.test(message) ? shareNamed(message) : []
}

function shareNamed(message: string): LiveAsk[] {
  const [q] = placesIn(message.replace(/-aktien?(?!\p{L})/giu, ' Aktie'), share, /股价|股價|株価/) ?? []
  return q ? [{ type: 'share', q }] : []
}

const repository = /(?<![\w./-])[a-z\d][\w-]{0,38}\/[\w.-]{1,99}\w(?![\w/])/i

function repositoryAsks(message: string): LiveAsk[] {
  const isMeant = anyOf('github, repo, repository, stars, forks', 'i').test(message) && !/https?:/i.test(message)
  // "github.com/ann/lakes" is the same as "ann/lakes".
  const bare = message.replace(/(?:www\.)?github\.com\//i, '')
  return isMeant && repository.test(bare) ? [{ type: 'github', input: bare }] : []
}

/** Longer names come first, so that "Canadian dollars" are no dollars of the United States. */
const currencies = money
  .flatMap(([code, names]) => listed(names).map((name) => ({ code, name })))
  .sort((one, other) => other.name.length - one.name.length)
  .map(({ code, name }) => {
    const isWord = /^[\p{Script=Latin}\s-]+$/u.test(name)
    return { code, pattern: new RegExp(isWord ? `(?<!\\p{L})${name}(?!\\p{L})` : escapePattern(name), 'giu') }
  })

const taken = '_'
/** "How is the dollar doing?" asks for its worth in the money of the user. */
const asksRate =
  /(?<!\p{L})(?:how(?:'s| is)|worth|price|rate|at|kurs|wie (?:steht|hoch)|precio|cotización|cu[áa]nto|a c[óo]mo|cours|combien)(?!\p{L})|汇率|匯率|多少/iu
const betweenCurrencies = anyOf(
  'exchange, rate, worth, convert, wechselkurs, kurs, umgerechnet, cambio, tipo, taux, change, price, precio, preis, doing',
  'gi',
)

interface Named {
  code: string
  at: number
  end: number
}

/** As they follow each other, and the message with blanks of the same length in their place. */
function currenciesIn(message: string): { found: Named[]; codes: string[]; rest: string } {
  const found: Named[] = []
  let rest = message
  for (const { code, pattern } of currencies) {
    for (const { 0: name, index } of rest.matchAll(pattern)) found.push({ code, at: index, end: index + name.length })
    rest = rest.replace(pattern, (name) => taken.repeat(name.length))
  }
  found.sort((one, other) => one.at - other.at)
  return { found, codes: [...new Set(found.map(({ code }) => code))], rest }
}

function moneyAsks(message: string): LiveAsk[] {
  const { found, codes, rest } = currenciesIn(message)
  const others = rest
    .replace(betweenCurrencies, ' ')
    .replace(/兑换|兑|兌|汇率|匯率|换成|等于|多少/g, ' ')
    .split(/[^\p{L}']+/u)
    .filter((word) => word && !isLittle(word.toLowerCase()))
  if (codes.length === 1 && others.length === 0 && !/\d/.test(rest) && asksRate.test(message)) {
    return [{ type: 'exchange', q: `${codes[0]}/` }]
  }
  if (codes.length !== 2 || others.length > 1) return []
  const number = /\d(?:[\d.,']*\d)?/.exec(rest)
  const end = number ? number.index + number[0].length : 0
  const away = ({ at, end: last }: { at: number; end: number }) =>
    Math.min(Math.abs(at - end), Math.abs(number!.index - last))
  // The amount stands beside its own currency: "How many euros are 50 dollars?"
  const from = number ? [...found].sort((one, other) => away(one) - away(other))[0]!.code : codes[0]
  const to = codes.find((code) => code !== from)
  return [{ type: 'exchange', q: `${from}/${to}`, ...(number && { input: String(numberOf(number[0])) }) }]
}

const isLittle = (word: string) => [fillers, placeWords, articles, ands].some((words) => words.has(word))

/** The names that are left when everything else has been taken off a question. Null when they can't be names. */
function placesIn(message: string, words: RegExp, elsewhere: RegExp): string[] | null {
  if (/[\u3040-\u30FF\u4E00-\u9FFF]/.test(message)) {
    const name = message.replace(new RegExp(elsewhere.source, 'g'), ' ').replace(particles, '')
    return name.length > 12 ? null : [name].filter(Boolean)
  }
  const tokens = message.replace(words, ' | ').match(/\p{L}[\p{L}\p{M}'.-]*|[,|\d]/gu) ?? []
  const names: string[][] = []
  let isOpen = false
  for (const [at, written] of tokens.entries()) {
    const token = written.replace(/[.']+$/, '')
    const word = token.toLowerCase()
    const next = (tokens[at + 1] ?? '').toLowerCase()
    const goesOn = /^\p{L}/u.test(next) && !isLittle(next)
    const isWord = /^\p{L}/u.test(word) && !isLittle(word)
    const begins = articles.has(word) && goesOn && (at > 0 || /^\p{Lu}/u.test(token))
    const joins: boolean =
      isOpen && ((goesOn && (token === ',' || links.has(word))) || (links.has(word) && links.has(next)))
    if (isOpen && (isWord || joins)) names.at(-1)!.push(token)
    else if (isWord || begins) names.push([token])
    isOpen = isWord || begins || joins
  }
  const isTooMuch = names.length > 3 || names.some((name) => name.length > 5)
  return isTooMuch ? null : names.map((name) => name.join(' ').replaceAll(' ,', ','))
}

/** The message goes on from the one before. */
export const goingOn: RegExp =
  /^[\s¿¡]*(?:and|und|y|et|e|en|what about|how about|was ist mit|wie ist es|wie sieht es|qué tal)(?!\p{L})|呢[？?\s]*$/iu

const longestFollowUp = 50

/** "And my garden?" and "What about the lake?" name no town. */
const isThing = (place: string, message: string) =>
  speaksOfSelf(message) || new RegExp(`(?<!\\p{L})(?:the|an?) (?=\\p{Ll})${escapePattern(place)}`, 'u').test(message)

/** "I'm in Graz", said by whoever was asked for the town. */
const whereabouts =
  /^(?:i(?:'?m| am| live)|we(?:'re| are| live)|ich (?:bin|wohne|lebe)|wir (?:sind|wohnen)|estoy|vivo|je suis|j'habite) (?=(?:in|near|at|bei|en|à|a) )/i
/** They may answer it as well, and name none. */
const noTown =
  /^(?:i|ich|we|wir|never ?mind|forget it|no|nope|yes|ok|okay|thanks?|thank you|why|egal|vergiss es|nein|ja|danke|warum|olvídalo|gracias)(?!\p{L})/iu

/** The same once more: the service may have been away, or the price another by now. */
const onceMore =
  /^[¿¡]?(?:(?:and|und|y|et) )?(?:(?:what about |how about )?now|jetzt|ahora|maintenant|(?:please |bitte )?(?:try|check|look) (?:it )?(?:again|once more)|again|versuch(?:e)? es (?:noch ?mal|nochmal|noch einmal|erneut)|noch ?mal|noch einmal|otra vez|inténtalo (?:de nuevo|otra vez)|encore)(?: please| bitte| por favor)?\W*$|^(?:那?现在呢|再试一次|再查一下)\W*$/iu

/** "And in Vienna?" after a question about the weather, the town that had to be asked for, or "And ethereum?". */
export function liveFollowUp(text: string, before: LiveAsk): LiveAsk[] {
  const message = before.city === '' ? plain(text).replace(whereabouts, '') : plain(text)
  const isTown = !before.city && /^\p{L}[\p{L}\s,.'-]+$/u.test(message) && !noTown.test(message)
  const goesOn = goingOn.test(message)
  if (onceMore.test(message) && before.city !== '') return [before]
  if (message.length > longestFollowUp || otherwise.test(message) || otherwiseElsewhere.test(message)) return []
  if (before.type === 'web_search') {
    if (before.city === undefined) return []
    const [town, ...more] =
      isTown || goesOn ? (placesIn(message.replace(goingOn, ' '), weather, weatherElsewhere) ?? []) : []
    return town && more.length === 0 ? [{ ...before, q: inTheTown(before.q ?? '', town), city: town }] : []
  }
  if (before.type === 'crypto') return goesOn ? coinNamed(message) : []
  if (before.type === 'share') return goesOn ? shareNamed(message.replace(goingOn, ' ')) : []
  if (before.type === 'exchange') return goesOn ? moneyGoesOn(message, before) : []
  if (before.city === undefined || !(isTown || goesOn)) return []
  const places = placesIn(message.replace(goingOn, ' '), weather, weatherElsewhere)
  const isAhead = ahead.test(message) || aheadElsewhere.test(message)
  const isLater = before.type !== 'clock' && (hourly.test(message) || partOfWeather.test(message))
  if (!places || places.length > 1 || (places.length === 0 && !isAhead && !isLater)) return []
  if (before.city && places[0] && isThing(places[0], message)) return []
  const type = before.type === 'clock' ? 'clock' : isAhead || isLater ? kindOfWeather(message) : before.type
  const town = before.before ?? before.city
  return [{ type, city: places[0] ?? before.city, ...(places[0] && town && { before: town }) }]
}

const there =
  /(?<!\p{L})(?:over there|there|dort|da|all[íi]|ah[íi]|all[áa]|là-bas)(?= ?[?!.,]*$| (?!(?:is|are|was|will|a|an|any|hay|ist|sind)(?!\p{L})))(?!\p{L})|(?:那里|那裡|那边|那邊|那儿)/iu
const here = anyOf(
  `here, outside, at home, my place, near me, hier, draußen, daheim, zuhause, zu hause, bei mir, bei uns, aquí, aqui, afuera, en casa, ici, dehors, chez moi`,
  'i',
)

/** "What time is it there?" and "Do I need an umbrella?" after a question about the weather in Graz. */
export function asksAboutTown(text: string, { city, before: earlier }: LiveAsk): LiveAsk[] {
  const town = earlier ?? city
  if (!town) return liveAsks(text)
  const isElsewhere = /[\u3040-\u30FF\u4E00-\u9FFF]/.test(text)
  const named = there.test(text) ? liveAsks(text.replace(there, isElsewhere ? town : `in ${town}`)) : []
  const asks = named.length > 0 ? named : liveAsks(text)
  const isHere = here.test(text) || /这里|這裡|这儿|我家/.test(text)
  return asks.map((ask) => (ask.city === '' && !isHere ? { ...ask, city: town } : ask))
}

function coinNamed(message: string): LiveAsk[] {
  const coin = coins.find(([name]) => name.test(message))?.[1]
  return coin ? [{ type: 'crypto', coin }] : []
}

/** "And 250?" and "and in pounds?" */
function moneyGoesOn(message: string, { q = '', input }: LiveAsk): LiveAsk[] {
  const { codes, rest } = currenciesIn(message)
  const [from, before] = q.split('/')
  const number = /\d(?:[\d.,']*\d)?/.exec(rest)?.[0]
  const isAll =
    rest
      .replace(goingOn, ' ')
      .match(/[^\P{L}_]+/gu)
      ?.every((word) => isLittle(word.toLowerCase())) ?? true
  if (!isAll || codes.length > 1 || (!number && codes.length === 0) || codes[0] === from) return []
  return [{ type: 'exchange', q: `${from}/${codes[0] ?? before}`, input: number ? String(numberOf(number)) : input }]
}
