import { type Amount, amountsIn, convert, type Dimension, dimensionOf } from '#rules/records/amounts'
import { isEarned, isPaidOut, isReceived } from '#rules/records/money-in'
import {
  alwaysPaid,
  earning,
  eitherWay,
  kindsOfIncome,
  otherIncome,
  owed,
  spending,
  tip,
  wordsFor,
} from '#rules/records/money-words'

/** What people count of their days, and the words by which they tell it. */

export interface Measure {
  label: string
  unit: string
  /** What it is counted in, the telling one first. */
  of: readonly Dimension[]
  least: number
  most: number
  isWhole?: true
  /** It is no sum that one wants to know, but how it stands. */
  isState?: true
  /** A smaller number can only be meant in another unit, the smallest first. */
  smaller?: readonly { below: number; unit: string }[]
  words: RegExp
}

const sport = { unit: 'km', of: ['distance', 'time'], least: 0, most: 2000 } as const

export const LIFE98_METRICS: ReadonlyMap<string, Measure> = new Map(
  Object.entries<Measure>({
    steps: {
      ...{ label: 'Steps', unit: 'steps', of: ['steps'], least: 0, most: 200_000, isWhole: true },
      words: wordsFor('steps, schritte, pasos, passi, passos', '步数|走了多少步|歩数|걸음 ?수'),
    },
    sleep: {
      ...{ label: 'Sleep', unit: 'hours', of: ['time'], least: 0, most: 24 },
      words: wordsFor(
        'slept, sleep, geschlafen, schlief, schlafe, dormí, dormido, dormi, dormito, duermo, dors, schlaf, sueño, sommeil, sonno, sen',
        '睡了|睡眠|睡觉|寝た|спал|잤(?:어요?|다|습니다)?|수면',
      ),
    },
    weight: {
      ...{ label: 'Weight', unit: 'kg', of: ['weight', 'count'], least: 20, most: 400, isState: true },
      words: wordsFor(
        'weighed in at, weighed in, weigh, weighs, weight, weighed, how heavy am i, schwer bin ich, wiege, wiegt, wog, pesaba, pesais, pesavo, pesava, gewicht, gewogen, peso, pesa, pesé, pèse, poids, pesei',
        '体重|體重|вешу|몸무게|체중',
      ),
    },
    heart: {
      ...{
        label: 'Heart rate',
        unit: 'bpm',
        of: ['beats', 'count'],
        least: 30,
        most: 250,
        isWhole: true,
        isState: true,
      },
      words: wordsFor(
        'heart rate, pulse, resting pulse, puls, ruhepuls, herzfrequenz, pulso, frecuencia cardíaca, pouls, bpm',
        '心率|脉搏|心拍|심박|맥박',
      ),
    },
    pressure: {
      ...{ label: 'Blood pressure', unit: 'mmHg', of: ['count'], least: 50, most: 300, isWhole: true, isState: true },
      words: wordsFor(
        `blood pressure, blutdruck, presión arterial, tensión arterial, mi tensión, mi presión, tension artérielle, ma tension, pressione arteriosa, mia pressione,
        pressão arterial, minha pressão, tensão arterial, minha tensão`,
        '血压|血圧|혈압',
      ),
    },
    sugar: {
      ...{ label: 'Blood sugar', unit: 'mg/dl', of: ['sugar', 'count'], least: 10, most: 1500, isState: true },
      // "1,18" is a usual morning in France. Nobody is awake at that in mmol/l.
      smaller: [
        { below: 2, unit: 'g/l' },
        { below: 35, unit: 'mmol/l' },
      ],
      words: wordsFor(
        `blood sugar, blood sugars, my sugar, his sugar, her sugar, sugar was, sugar is, sugar level, sugar levels, blood glucose, glucose, blutzucker, blutzuckerwert, zuckerwert, bz, glucemia, glucosa, azúcar en sangre,
        glycémie, sucre dans le sang, glicemia, glicémia, glicose, açúcar no sangue`,
        "(?<=^\\s*|(?:\\w['’ ]|dad|mum|mom|gran|nan)s )sugar\\b|^\\s*(?:zucker|azúcar|sucre|zucchero|açúcar)(?=:? \\d)|血糖|сахар в крови|혈당",
      ),
    },
    mood: {
      ...{ label: 'Mood', unit: '/ 10', of: ['count'], least: 0, most: 10, isState: true },
      words: wordsFor(
        'mood, laune, stimmung, ánimo, estado de ánimo, humeur, moral, umore, humor',
        '心情|настроение|気分|기분',
      ),
    },
    savings: {
      ...{ label: 'Savings', unit: '', of: ['money', 'count'], least: 0, most: 1e12 },
      words: wordsFor(
        `saved, save, saving, savings, set aside, put aside, put away, aside, zurückgelegt, weggelegt, auf die hohe kante gelegt, beiseitegelegt, beiseite gelegt, beiseite, auf die seite gelegt, zur seite gelegt,
        gespart, angespart, sparen, spare, erspartes, ahorrado, ahorré, ahorrar, ahorros, de côté, économisé, économiser, épargné, épargner, épargne, messo da parte, messi da parte, da parte,
        risparmiato, risparmiati, risparmiare, risparmi, poupei, poupado, poupar, poupança, guardei, economizei`,
        '(?<!保)存了|攒了|存钱|貯金|отложил|저축|저금',
      ),
    },
    income: {
      ...{ label: 'Income', unit: '', of: ['money', 'count'], least: 0, most: 1e12 },
      words: new RegExp(`${earning.source}|${kindsOfIncome.source}|${otherIncome.source}`, 'i'),
    },
    run: {
      ...{ ...sport, label: 'Running' },
      words: wordsFor(
        `ran, run, runs, running, jog, jogged, jogging, gelaufen, laufen, lief, joggen, gejoggt, joggte, lauf, corrí, corrido, correr,
        corro, corriendo, couru, courir, cours, course, correre, corso, corsa, corri, corrida`,
        '跑步?|走った|走りました|ランニング|бегал|пробежал|(?:달렸|뛰었)(?:어요?|다|습니다)?|달리기|러닝|조깅',
      ),
    },
    cycle: {
      ...{ ...sport, label: 'Cycling' },
      words: wordsFor(
        `cycled, cycle, cycling, biked, bike, biking, geradelt, radeln, rad, fahrrad, radgefahren, radfahren, fahrradfahren, radtour, bici, bicicleta, pedaleado, vélo,
        bicicletta, pedalare, pedalato, pedalei, pedalar`,
        '骑车|骑了|骑行|自転車|велосипед|자전거',
      ),
    },
    swim: {
      ...{ ...sport, label: 'Swimming' },
      words: wordsFor(
        'swam, swum, swim, swimming, geschwommen, schwimmen, schwamm, nadé, nadado, nadar, nagé, nager, natation, nuotare, nuotato, nadei',
        '游了|游泳|泳い|水泳|плавал|수영',
      ),
    },
    walk: {
      ...{ ...sport, label: 'Walking' },
      words: wordsFor(
        `walked, walk, walking, hiked, hike, hiking, gegangen, spaziert, spazieren, gewandert, wandern, wanderung, spaziergang, caminé,
        caminado, caminar, anduve, andado, marché, marcher, randonnée, camminare, camminato, camminata, passeggiata, caminata, caminhar, caminhei, caminhada`,
        '走了|走路|散步|徒步|歩い|散歩|гулял|걸었(?:어요?|다|습니다)?|걷기|산책',
      ),
    },
  }),
)

/** A name in the table, whatever "constructor" may be elsewhere. */
export function measureOf(metric: string): Measure | undefined {
  return LIFE98_METRICS.get(metric)
}

/** The key of the measure that a word or a key stands for; "budget" for money. */
export function metricNamed(name: string): string {
  if (LIFE98_METRICS.has(name)) return name
  if (!name.trim()) return ''
  // "I got paid" is no spending.
  if (LIFE98_METRICS.get('income')!.words.test(name)) return 'income'
  if (spending.test(name)) return 'budget'
  return [...LIFE98_METRICS].find(([, { words }]) => words.test(name))?.[0] ?? ''
}

export interface Reading {
  /** The key of a measure, "budget", or nothing where the words name none of them. */
  metric: string
  amount: Amount
}

/**
 * What a sentence counts. Each number goes with the word that stands nearest to it: "cycled 20 km and ran 5". Of "10 km
 * in 52 minutes", the distance tells.
 */
export function readingsIn(text: string): Reading[] {
  const places = placesOf(text)
  const isOfMoney = places.some(({ metric }) => moneyMeasures.includes(metric))
  const found = amountsIn(text, isOfMoney).flatMap((amount): Reading[] => {
    const { of, start, end } = amount
    const gap = (word: Place) => (word.start < start ? start - word.end : word.start - end)
    const nearest = (fitting: readonly Place[]) => fitting.toSorted((one, other) => gap(one) - gap(other))[0]?.metric
    const ofMoney = nearest(places.filter(({ metric }) => moneyMeasures.includes(metric)))
    if (of === 'money') {
      if (ofMoney === 'income' && isPaidOut(text, amount)) return [{ metric: 'budget', amount }]
      const isIncome = (!ofMoney || ofMoney === 'budget') && isReceived(text, amount)
      const isOwed = !isIncome && !ofMoney && owed.test(withinCommas(text, amount))
      return [{ metric: isIncome ? 'income' : isOwed ? '' : (ofMoney ?? 'budget'), amount }]
    }
    if (of === 'steps') return [{ metric: 'steps', amount }]
    if (ofMoney && !amount.unit && of === 'count' && countsThings(text, amount)) return []
    if (!amount.unit && (ofMoney === 'budget' || (ofMoney === 'income' && isPaidOut(text, amount))))
      return [{ metric: 'budget', amount }]
    // "Tips 34", and not "34 tips"
    if (of === 'count' && !amount.unit && places.length === 0 && isOfEarnings(text, amount))
      return [{ metric: 'income', amount }]
    const isFitting = ({ metric }: Place) => LIFE98_METRICS.get(metric)?.of.includes(of)
    return [{ metric: nearest(places.filter(isFitting)) ?? '', amount }]
  })
  const rank = ({ metric, amount }: Reading) =>
    metric === 'budget'
      ? Number(amount.of !== 'money')
      : (LIFE98_METRICS.get(metric)?.of.indexOf(amount.of) ?? Number(amount.of === 'time'))
  return found.filter((one) => !found.some((other) => other.metric === one.metric && rank(other) < rank(one)))
}

/**
 * "Spent 10.20 on 3 coffees and 2 buns", "earned 87 with 4 fares" and "4 fares, earned 87" have one price. In "5 on bread and 3 on milk", and in "earned 22,
 * 3 tip", each is one.
 */
function countsThings(text: string, { value, start, end }: Amount): boolean {
  const [before, behind] = [text.slice(0, start), text.slice(end).replace(has, '')]
  if (/^\s?[号號]/u.test(behind)) return true
  // "Spent 14 on 2 200 g steaks"
  const packs = Array.from(text.matchAll(packOf), ({ 0: pack, index }) => ({ from: index, to: index + pack.length }))
  if (packs.some(({ from, to }) => from <= start && end <= to) && /\d/.test(text.replace(packOf, ''))) return true
  const [thing = ''] = /^\s(?!(?:and|und|plus|then|dann|tip)(?!\p{L}))\p{L}{3,}/iu.exec(behind) ?? []
  if (!Number.isInteger(value)) return false
  // "Earned 170 from room 3", "earned 170 room 3"
  if (!thing) return /^\W*$/u.test(behind) && sumFirst.test(before) && !isMoneyItself(lastWord.exec(before)?.[0] ?? '')
  // "Room 3 paid 170", "room 3 lamp paid 30"
  if (spending.test(/^(?:\s\p{L}+){1,3}(?=\s\D{0,3}\d)/u.exec(behind)?.[0] ?? ''))
    return /(?<!\p{L})\p{L}{3,}\s$/u.test(before) && !isMoneyItself(before)
  if (isMoneyItself(thing)) return false
  return besidePrice.test(before) || (!isMoneyItself(before) && beforePrice.test(behind))
}
const packOf = /(?<![\d.,])(?:\d+\s(?:x\s)?)?\d+(?:[.,]\d+)?\s?(?:gr?|kg|ml|cl|l|oz)(?!\p{L})/giu
/** “La chambre 3 a payé 170” */
const has = /^\s(?:a|ha|hat|has|heeft|har)(?=\s\p{L})/iu
/** Whoever begins with the sum ends with no second one. */
const sumFirst =
  /^\W*\p{L}+\s\p{Sc}?\d[\d.,]*(?:\s?\p{Sc})?(?:\s\p{L}+)*\s(?!(?:and|und|plus|then|dann|och|oraz)\s)\p{L}{3,}\s$/iu
const lastWord = /\p{L}+\s$/u
const besidePrice =
  /\d(?:.*\s(?:on|for|with|from|at|in|für|mit|von|aus|bei|en|por|con|de|em|com|pour|avec|sur|chez|per|da|su)\s(?:\d+\s\p{L}{3,}(?:,|\s(?:and|und|y|e|et))\s)*|,\s|\s\()$/iu
const beforePrice = /^(?:\s\p{L}+){1,2}[,:;]\s(?:\p{L}+\s)?\d[\d.,]*(?:$|\s(?:\p{L}+)[.!]?$)/u

const isMoneyItself = (text: string): boolean =>
  [
    spending,
    alwaysPaid,
    eitherWay,
    tip,
    LIFE98_METRICS.get('income')!.words,
    LIFE98_METRICS.get('savings')!.words,
  ].some((words) => words.test(text))

/** Of "38 in tips and 6.50 gone on a falafel", what is said of one of them tells nothing of the other. */
export function partAbout(
  text: string,
  { start, end }: Pick<Amount, 'start' | 'end'>,
): { part: string; start: number } {
  // The 3 in "room 3 paid 800" is a name.
  const isNamed = ({ end: to }: Amount) => /^\s(?:has |have |just )?paid(?!\p{L})/iu.test(text.slice(to))
  const all = amountsIn(text, true).filter((one) => one.start === start || !isNamed(one))
  const before = all.findLast((one) => one.end <= start)?.end ?? 0
  const next = all.find((one) => one.start >= end)?.start ?? text.length
  const border = /[,;.!?]\s|\s(?:and|und|y|et|e|but|aber|pero|mais|ma|mas)\s/iu
  const first = before > 0 ? text.slice(before, start).search(border) : 0
  const last = next < text.length ? text.slice(end, next).search(border) : -1
  const from = before + Math.max(0, first)
  return { part: text.slice(from, last < 0 ? next : end + last), start: start - from }
}

/** Of "Lunch 12 euros, Sam owes me half" the lunch alone. */
function withinCommas(text: string, { start, end }: Amount): string {
  const pause = /[,;.!?](?:\s|$)/
  return `${text.slice(0, start).split(pause).at(-1)} ${text.slice(end).split(pause, 1)[0]}`
}

/** What is earned or put aside is not spent. */
export const moneyMeasures: readonly string[] = ['income', 'savings', 'budget']

interface Place {
  metric: string
  start: number
  end: number
}

function isOfEarnings(text: string, amount: Amount): boolean {
  const { part, start } = partAbout(text, amount)
  return isEarned(part) && !eitherWay.test(part.slice(start + amount.end - amount.start))
}

function placesOf(text: string): Place[] {
  const all = [...LIFE98_METRICS, ['budget', { words: spending }] as const]
  const found = all.flatMap(([metric, { words }]) =>
    Array.from(text.matchAll(new RegExp(words.source, 'gi')), ({ 0: word, index }) => ({
      metric,
      start: index,
      end: index + word.length,
    })),
  )
  // The "paid" of "I got paid" has paid for nothing.
  const isWithin = (one: Place, other: Place) =>
    one.start >= other.start && one.end <= other.end && one.end - one.start < other.end - other.start
  return found.filter((one) => !found.some((other) => isWithin(one, other)))
}

/** Sleep is kept in hours and a pulse in beats, however it was told; distances stay in the miles of whoever runs them. */
export function settled(metric: string, value: number, unit: string): { value: number; unit: string } {
  const measure = LIFE98_METRICS.get(metric)
  if (!measure) return { value, unit }
  const { of } = measure
  const isFixed = !of.some((one) => ['distance', 'weight', 'money', 'sugar'].includes(one))
  const kept = metric === 'sleep' ? convert(value, unit || 'h', 'h') : value
  const fits = of.includes(dimensionOf(unit)) && unit !== ''
  const own = measure.smaller?.find(({ below }) => value < below)?.unit ?? measure.unit
  return { value: rounded(kept), unit: isFixed || !fits ? own : unit }
}

export function rounded(value: number): number {
  return Math.round((value + Number.EPSILON) * 100) / 100
}
