/*
 * Tells by wording alone whether somebody is choosing what to buy. A hit in `orders` is enough by
 * itself. Words that compare or ask for a price are said of anything, so they count only together
 * with a model name found by `namesModel`. The patterns run on the message as it came, hence the
 * accents in them.
 */
import { listed } from '#rules/phrases'

const asksWhich = '(?:which|what|welche[nrs]?|was für eine?n?|cuál|qué|quel(?:le)?s?|quale|qual)'
const buy =
  '(?:should i (?:buy|get)|(?:is|are) (?:worth buying|the best (?:to buy|for the money))|to buy|(?:soll|sollte|sollten) (?:ich|wir)(?: mir| uns)? kaufen|ist (?:zu empfehlen|empfehlenswert)|me (?:compro|recomiendas)|(?:debería|debo) comprar|(?:dois-je|devrais-je) acheter|devo comprare|devo comprar)'
const best = '(?:best|cheapest|beste[nrs]?|günstigste[nrs]?|mejor(?:es)?|meilleure?s?|miglior[ei]?|melhor(?:es)?)'
const price =
  '(?:[€$£]\\s?\\d|\\d[\\d.,]*\\s?(?:[€$£]|euros?(?!\\w)|dollars?(?!\\w)|dólares|pounds(?!\\w)|francs?(?!\\w)|franken(?!\\w)))'

/**
 * There is no `i` flag here, since the capital is what marks a name. The single optional letter
 * lets "Galaxy S26" through, and five digits or more are no model number. `matchAll` needs the
 * `g`.
 */
const named = /(?<![\w-])(\p{Lu}[\p{L}-]*|i\p{Lu}\p{L}+)[ -]?\p{L}?\d{1,4}(?!\d)/gu
/**
 * Kept in small letters, because `namesModel` lowers the word before looking it up. Only the word
 * right before the number is compared, so "war" covers "World War 2".
 */
const noProducts = new Set(
  listed(
    `chapter, part, act, page, figure, step, grade, table, war, week, day, room, group, kapitel, teil, seite, akt, abbildung, klasse,
    weltkrieg, woche, tag, capítulo, parte, página, guerra, chapitre, partie`,
  ),
)

/** "iPhone 17" and "RTX 5080", but no "Chapter 3" and no "World War 2". */
const namesModel = (message: string) =>
  Array.from(message.matchAll(named), ([, word]) => word!.toLowerCase()).some((word) => !noProducts.has(word))

const compares =
  /(?<!\p{L})(?:compare|versus|vs\.?|which is better|better than|worth (?:it|buying)|vergleiche?|was ist besser|welches ist besser|besser als|lohnt sich|compara|cuál es mejor|mejor que|vale la pena|lequel est (?:le )?meilleur|compare[rz])(?!\p{L})/iu

const comparesElsewhere = /哪[个個款](?:更|比较|比較)?好|哪[个個款]更|比较|比較|对比|對比|どっち|どちら/

/**
 * The third pattern takes "Best headphones 2026": a year from 2020 to 2099 at the very end, with
 * "best" at the very start, so a year mentioned in passing doesn't count.
 */
const orders = [
  new RegExp(`(?<!\\p{L})${asksWhich}\\s.{0,60}(?<!\\p{L})${buy}(?!\\p{L})`, 'iu'),
  new RegExp(
    `(?<!\\p{L})${best}\\s.{2,50}\\s(?:for|under|below|around|up to|für|unter|bis|um|por|hasta|menos de|pour|moins de|per|sotto)\\s(?:\\p{L}+\\s)?${price}`,
    'iu',
  ),
  new RegExp(`^(?:the )?${best}\\s.{2,40}\\s20[2-9]\\d[?.!]*$`, 'iu'),
  /(?:哪款|哪个牌子|哪個牌子|哪一款).{0,20}(?:最好|好|值得|推荐|推薦)|值得买吗|值得買嗎|性价比最高/,
]

const asksPrice =
  /(?<!\p{L})(?:price|costs?|how much|preis|kostet|kosten|wie teuer|precio|cuesta|cuánto vale|prix|coûte)(?!\p{L})|多少钱|多少錢|价格|價格/iu

/** Products and their prices are others each year, so a choice between them needs the web. */
export function asksWhatToBuy(message: string): boolean {
  return (
    orders.some((order) => order.test(message)) ||
    ([compares, comparesElsewhere, asksPrice].some((words) => words.test(message)) && namesModel(message))
  )
}
