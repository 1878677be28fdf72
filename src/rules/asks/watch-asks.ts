import { timeIn } from '#rules/asks/reminder-asks'
import { amountOf } from '#rules/pages/product-pages'
import { extractUrls } from '#rules/pages/urls'
import { anyOf } from '#rules/phrases'
import { oneLine } from '#rules/text'
import type { RuleArguments } from '#rules/time/schedule'
import { ruleArgumentsOf } from '#rules/time/spoken-time'
import { type WatchWish, watchUrlFromText106 } from '#rules/time/watches'

/** A page that is to be looked at again and again, as a message plainly orders it. */
export interface WatchAsk {
  /** Empty where the message names none: then it's the page that was spoken of, or has to be asked for. */
  url: string
  /** It speaks of "this page", or of nothing by name. */
  isHere: boolean
  wish: WatchWish
  /** How often, when that was said. */
  args: RuleArguments | null
}

const polite = String.raw`(?:(?:please|bitte|por favor|s'il te plaît)[,\s]+)?(?:(?:can|could|would|will) you (?:please )?|(?:kannst|könntest|würdest) du (?:mir )?(?:bitte )?)?`
const starts = (words: string) => new RegExp(`^${polite}(?:${words})(?!\\p{L})`, 'iu')
/** These say by themselves what is wanted. */
const watching = starts(
  'watch(?! (?:batter|strap|band|repair))|monitor|keep an eye on|keep watching|beobachte|überwache|behalte|vigila|surveille|(?:die|diese) seite (?:beobachten|überwachen)',
)
/** These need to be about something that changes on a page. */
const telling = starts(
  `(?:tell|notify|alert|ping|message|inform) me (?:when(?:ever)?|if|as soon as)|let me know (?:when(?:ever)?|if|as soon as)|sag(?:e)?(?: mir)?(?: bitte)?(?: bescheid)?,? (?:wenn|sobald|falls)|gib (?:mir )?bescheid,? (?:wenn|sobald|falls)|melde dich,? (?:wenn|sobald|falls)|(?:benachrichtige|informiere) mich,? (?:wenn|sobald|falls)|(?:avísame|dime) (?:cuando|si)|(?:préviens|avertis|dis)-moi (?:quand|si|dès que)`,
)
const inChinese = /(?:监控|关注|留意|盯着)|(?:时|时候|就)(?:告诉|通知|提醒)我/u

const prices = anyOf(
  `price, prices, costs, cost, cheaper, preis, preise, kostet, billiger, günstiger, precio, cuesta, más barato, prix, coûte, moins cher`,
  'i',
)
const stocks = anyOf(
  `in stock, back in stock, available, sold out, availability, verfügbar, lieferbar, auf lager, ausverkauft, disponible, agotado, en stock, épuisé`,
  'i',
)
/** "This is available" is said of much else. */
const isBack = anyOf('back in stock, in stock again, wieder lieferbar, wieder verfügbar, wieder auf lager', 'i')
const changes = anyOf(
  `changes, change, changed, updates, updated, something new, anything new, ändert, verändert, geändert, änderung, änderungen, tut, neues,
  cambia, cambie, change, nouveau`,
  'i',
)
const below =
  /(?:below|under|less than|lower than|drops? to|falls? to|unter|weniger als|auf|por debajo de|menos de|baj[ae] a|sous|en dessous de|moins de|低于|降到|跌破)\s*([$€£¥]?\s?\d[\d.,]*)/iu
const above =
  /(?:above|over|more than|higher than|über|mehr als|por encima de|más de|au-dessus de|plus de|高于|超过|涨到)\s*([$€£¥]?\s?\d[\d.,]*)/iu
const thisPage = anyOf(
  `this page, this site, the page, that page, this website, diese seite, die seite, diese website, esta página, la página, cette page,
  la page, 这个页面, 这个网页, 页面`,
  'i',
)
const pronouns = anyOf('it, this, that, es, das, davon, esto, eso, ça, cela', 'i')
const films = /^https?:\/\/(?:www\.|m\.)?(?:youtube\.com|youtu\.be|vimeo\.com|tiktok\.com|netflix\.com)\//i
const longest = 400

/** Whatever leaves a doubt is for a model to read. */
export function watchAsk(message: string, now: number, zone: string): WatchAsk | null {
  if (message.length > longest) return null
  const url = watchUrlFromText106(message)
  if (films.test(url)) return null
  const words = oneLine(extractUrls(message).reduce((text, address) => text.replace(address, ' '), message))
  const isWatching = watching.test(words)
  if (!isWatching && !telling.test(words) && !inChinese.test(words)) return null
  const [limit, other] = [below, above].map((pattern) => amountOf(pattern.exec(words)?.[1] ?? ''))
  const isPrice = prices.test(words) || /价格|价钱/.test(words)
  const isStock = !isPrice && (stocks.test(words) || /有货|缺货/.test(words))
  const isChange = changes.test(words) || /变化|更新/.test(words)
  // "Watch the game tonight" and "tell me when the meeting starts" are no pages.
  const isAboutPage = url
    ? isWatching || isPrice || isStock || isChange
    : isPrice || isBack.test(words) || (isChange && thisPage.test(words))
  if (!isAboutPage && !(isWatching && thisPage.test(words) && words.length < 60)) return null
  if (!url && isPrice && limit === null && other === null && !isWatching && !isChange) return null
  const time = timeIn(words)
  const args = time && ruleArgumentsOf(time, now, zone)
  const wish: WatchWish = {
    kind: isPrice || ((limit ?? other) !== null && !isStock) ? 'price' : isStock ? 'stock' : 'text',
    ...(limit !== null && limit !== undefined && { below: limit }),
    ...(limit === null && other !== null && other !== undefined && { above: other }),
  }
  const isHere = thisPage.test(words) || pronouns.test(words)
  return { url, isHere, wish, args: args && !args.at ? args : null }
}

type Deed = 'remove' | 'pause' | 'resume'

const series = '(?<name>.+?)[- ](?:watch|routine|beobachtung|rutina)'
/** To delete a reminder is an order of its own, which also knows those that come once. */
const anySeries = series.replace('watch|', 'watch|reminder|erinnerung|recordatorio|')
const aboutReminder =
  '(?:the reminder|my reminder|die erinnerung|meine erinnerung|el recordatorio) (?:about|to|for|of|an|ans|am|zum|zur|für|daran,?|de|para) (?:the |my |den |die |das |meinen |meine |el |la )?(?<name>.+?)'
/** Each names what comes again and again, or ends by itself and means what was spoken of last. */
const orders: readonly [Deed, RegExp][] = [
  [
    'remove',
    /^(?:please )?stop (?:watching|checking|monitoring|tracking|telling me|sending me|giving me|reminding me)(?: (?:about|of|to))?(?: (?:the |my )?(?<name>.+))?$/i,
  ],
  ['remove', new RegExp(`^(?:please )?(?:stop|end|cancel|delete|remove) (?:the |my )?${series}$`, 'i')],
  [
    'remove',
    /^(?:please )?(?:don't|do not) remind me (?:about|of|to) (?:the |my )?(?<name>.+?)(?: any ?more| again)?$/i,
  ],
  [
    'remove',
    /^(?:bitte )?hör(?:e)? (?:bitte )?auf,? (?:mir |mich )?(?:(?:an )?(?:die |das |den )?(?<name>.+?) )?zu (?:beobachten|überwachen|sagen|schicken|prüfen|erinnern)$/i,
  ],
  [
    'remove',
    /^(?:bitte )?erinner(?:e)? mich (?:bitte )?nicht (?:mehr|länger) (?:an|daran,?) (?:die |das |den |meine |meinen )?(?<name>.+)$/i,
  ],
  ['remove', /^(?:deja de recordarme|no me recuerdes más) (?:el |la |lo de )?(?<name>.+)$/i],
  ['remove', /^(?:不要|别)再提醒我(?<name>.+?)(?:了)?$/u],
  ['remove', /^(?:bitte )?(?:beobachte|überwache|prüfe) (?:die |das |den )?(?<name>.+?) nicht (?:mehr|länger)$/i],
  ['remove', new RegExp(`^(?:bitte )?(?:stopp(?:e)?|beende|lösch(?:e)?) (?:die |meine )?${series}$`, 'i')],
  [
    'remove',
    /^(?:stop|stop it|stop that|stop this|no more|stopp|stopp das|hör auf|hör auf damit|hör damit auf|nicht mehr|lass das|para|basta|déjalo|arrête|arrête ça|停止|不用了)$/iu,
  ],
  [
    'pause',
    new RegExp(`^(?:please |bitte )?(?:pause|pausiere|pausa) (?:the |my |die |meine |la |mi )?${anySeries}$`, 'i'),
  ],
  ['pause', new RegExp(`^(?:please |bitte )?(?:pause|pausiere|pausa) ${aboutReminder}$`, 'i')],
  ['resume', new RegExp(`^(?:please |bitte )?(?:resume|continue|reaktiviere|reanuda) ${aboutReminder}$`, 'i')],
  ['resume', new RegExp(`^(?:bitte )?setz(?:e)? ${aboutReminder} (?:wieder )?fort$`, 'i')],
  // Whoever asks looks whether there is one of that name.
  [
    'pause',
    /^(?:please |bitte )?(?:pause|pausiere|pausa) (?:the |my |den |die |das |mein(?:en?)? |el |la |mi )(?!(?:music|musik|música|podcast|song|lied|video|film|movie|player|story|game|spiel)(?!\p{L}))(?<name>.+)$/iu,
  ],
  ['pause', /^(?:please |bitte )?(?:pause|pausiere|pausa) (?:it|that|das|es|sie|eso)$/i],
  [
    'resume',
    new RegExp(
      `^(?:please |bitte )?(?:resume|continue|reaktiviere|reanuda) (?:the |my |die |meine |la |mi )?${anySeries}$`,
      'i',
    ),
  ],
  ['resume', /^(?:please |bitte )?(?:resume|reaktiviere|reanuda) (?:it|that|das|es|sie|eso)$/i],
]
const itself = /^(?:it|that|this|them|this page|the page|that page|(?:die |diese )?seite|das|sie|es)$/i

/** "Stop watching me" ends nothing whose title has such a word. */
const people = /^(?:me|us|you|him|her|mich|uns|dich|ihn)$/i

/** What is to become of a series, by the words that name it; they are empty for what was spoken of last. */
export function seriesAsk(message: string): { wants: Deed; name: string } | null {
  const text = oneLine(message).replace(/[\s.!]+$/, '')
  for (const [wants, pattern] of orders) {
    const found = pattern.exec(text)
    const name = found?.groups?.name ?? ''
    if (found && !people.test(name)) return { wants, name: itself.test(name) ? '' : name }
  }
  return null
}
