/*
 * Answers a message that only asks for one amount in another unit, without a model. The table of
 * units is parsed once at load, and its names are joined into two large patterns, one for "180 lbs
 * in kg" and one for "how many ml are 2 cups". conversionIn turns away long or numberless messages
 * first, then matches, lets pairOf settle which units are meant, and calculates by way of the
 * first unit of their kind. Whatever does not fit on the way ends in null.
 */
import { escapePattern, listed } from '#rules/phrases'
import { numberOf, numberWords } from '#rules/records/amounts'
import { oneLine, textOf } from '#rules/text'

/** Units that people change into one another: "180 lbs in kg", "6 pies en metros", "how many ml are 2 cups". */

interface Unit {
  /** Only units of one kind go over into each other. */
  of: string
  /** How much of the first unit of its kind it is. */
  worth: number
  /** Where its scale begins, in that unit. */
  from: number
  /** As it is written behind a number in every language. Without it, the user's own word is. */
  sign: string
  /**
   * Written in small letters, since both the patterns and unitsOf compare against lowered text.
   * One name may stand in several rows, as "oz" does; pairOf then decides between them.
   */
  names: readonly string[]
}

/** A German pound is half a kilo, and a cup outside America a quarter of a litre. */
const units: readonly Unit[] = `
length | 1 | m | m, meter, meters, metre, metres, metern, metro, metros, mètre, mètres, metri, 米
length | 0.001 | mm | mm, millimeter, millimeters, millimetre, millimetres, milímetros, millimètres, millimetri, 毫米
length | 0.01 | cm | cm, cms, centimeter, centimeters, centimetre, centimetres, zentimeter, centímetro, centímetros, centimetros, centimètre, centimètres, centimetri, 厘米, 公分
length | 1000 | km | km, kms, kilometer, kilometers, kilometre, kilometres, kilometern, kilómetro, kilómetros, kilometros, kilomètre, kilomètres, chilometri, quilómetros, quilômetros, 公里, 千米
length | 0.0254 | in | in, inch, inches, ", ″, zoll, pulgada, pulgadas, pouce, pouces, pollice, pollici, polegada, polegadas, 英寸, 寸
length | 0.3048 | ft | ft, foot, feet, ', ′, fuß, fuss, pie, pies, pied, pieds, piede, piedi, pé, pés, 英尺
length | 0.9144 | yd | yd, yds, yard, yards, yarda, yardas, verges, iarde, jardas, 码
length | 1609.344 | mi | mi, mile, miles, meile, meilen, milla, millas, mille, milles, miglio, miglia, milha, milhas, 英里
length | 1852 | | nautical mile, nautical miles, seemeile, seemeilen, millas náuticas, milles marins, miglia nautiche, 海里
weight | 1 | g | g, gr, gram, grams, gramme, grammes, gramm, gramo, gramos, grammo, grammi, grama, gramas, 克
weight | 0.001 | mg | mg, milligram, milligrams, milligramm, miligramos, milligrammes, 毫克
weight | 1000 | kg | kg, kgs, kilo, kilos, kilogram, kilograms, kilogramm, kilogramo, kilogramos, kilogramme, kilogrammes, chilo, chili, chilogrammi, quilo, quilos, 公斤, 千克
weight | 1000000 | t | t, ton, tons, tonne, tonnes, tonnen, tonelada, toneladas, tonnellate, 吨
weight | 453.59237 | lb | lb, lbs, pound, pounds, libra, libras, livre, livres, libbra, libbre, 磅
weight | 500 | | pfund, 斤
weight | 28.349523125 | oz | oz, ounce, ounces, unze, unzen, onza, onzas, once, onces, oncia, onça, onças, 盎司
weight | 6350.29318 | | stone, stones, st
volume | 1 | ml | ml, milliliter, milliliters, millilitre, millilitres, mililitros, millilitri, 毫升
volume | 10 | cl | cl, centiliter, centiliters, zentiliter, centilitros, centilitres
volume | 100 | dl | dl, deciliter, deciliters, deziliter, decilitros, décilitres, decilitri
volume | 1000 | l | l, liter, liters, litre, litres, litern, litro, litros, litri, 升
volume | 236.5882365 | | cup, cups
volume | 250 | | tasse, tassen, taza, tazas, tasses, tazza, tazze, xícara, xícaras, 杯
volume | 15 | | tbsp, tbsps, tablespoon, tablespoons, el, esslöffel, cucharada, cucharadas, cuillère à soupe, cuillères à soupe, cucchiaio, cucchiai, colher de sopa, colheres de sopa, 汤匙, 大勺
volume | 5 | | tsp, tsps, teaspoon, teaspoons, tl, teelöffel, cucharadita, cucharaditas, cuillère à café, cuillères à café, cucchiaino, cucchiaini, colher de chá, colheres de chá, 茶匙, 小勺
volume | 29.5735295625 | fl oz | fl oz, fluid ounce, fluid ounces, oz, ounce, ounces
volume | 473.176473 | | pint, pints
volume | 946.352946 | | quart, quarts
volume | 3785.411784 | gal | gal, gallon, gallons, gallone, gallonen, galón, galones, galloni, galões, 加仑
heat | 1 | °C | °c, c, celsius, degrees celsius, degree celsius, degrees c, grad celsius, grad c, grados celsius, grados centígrados, degrés celsius, gradi celsius, graus celsius, centigrade, 摄氏度, 摄氏
heat | 5/9 from -160/9 | °F | °f, f, fahrenheit, degrees fahrenheit, degree fahrenheit, degrees f, grad fahrenheit, grados fahrenheit, degrés fahrenheit, gradi fahrenheit, graus fahrenheit, 华氏度, 华氏
heat | 1 from -273.15 | K | kelvin
speed | 1 | km/h | km/h, kmh, kph, kilometers per hour, kilometres per hour, stundenkilometer, kilómetros por hora, 公里每小时
speed | 1.609344 | mph | mph, miles per hour, meilen pro stunde, millas por hora
speed | 3.6 | m/s | m/s, meters per second, metres per second, meter pro sekunde
speed | 1.852 | | knot, knots, knoten, kn, nudos, nœuds, nodi, nós
area | 1 | m² | m², m2, sqm, square meter, square meters, square metre, square metres, quadratmeter, metros cuadrados, mètres carrés, metri quadrati, metros quadrados, 平方米
area | 0.09290304 | ft² | ft², ft2, sq ft, sqft, square foot, square feet, quadratfuß, pies cuadrados, 平方英尺
area | 10000 | ha | ha, hectare, hectares, hektar, hectárea, hectáreas, ettari, 公顷
area | 4046.8564224 | | acre, acres, 英亩
area | 1000000 | km² | km², km2, square kilometers, square kilometres, quadratkilometer, kilómetros cuadrados, 平方公里
time | 1 | s | s, sec, secs, second, seconds, sekunde, sekunden, segundos, secondes, secondi, 秒
time | 60 | min | min, mins, minute, minutes, minuten, minuto, minutos, minuti, 分钟
time | 3600 | h | h, hr, hrs, hour, hours, stunde, stunden, hora, horas, heure, heures, ore, 小时
time | 86400 | | day, days, tag, tage, tagen, día, días, dias, jour, jours, giorni, 天
time | 604800 | | week, weeks, woche, wochen, semana, semanas, semaine, semaines, settimane, 周
energy | 1 | kJ | kj, kilojoule, kilojoules
energy | 4.184 | kcal | kcal, cal, calories, kalorien, calorías, calorie, 千卡, 卡路里
power | 1 | kW | kw, kilowatt, kilowatts
power | 0.73549875 | PS | ps, pferdestärken, cv, ch, 马力
power | 0.745699872 | hp | hp, horsepower
`
  .trim()
  .split('\n')
  .map((row) => {
    const [of = '', scale = '', sign = '', names = ''] = row.split('|').map((cell) => cell.trim())
    // "5/9 from -160/9" gives a worth of 5/9 and a beginning of -160/9, so 212 °F becomes (1060 -
    // 160) / 9 = 100 °C. A plain "1000" leaves the beginning at 0.
    const [worth = 1, from = 0] = scale.split(' from ').map((number) => {
      const [over, under = 1] = number.split('/').map(Number)
      return over! / under
    })
    return { of, worth, from, sign, names: listed(names) }
  })

/**
 * One entry for each name, in the order of the table, which decides what pairOf finds first.
 */
const alike = units.flatMap((unit) => unit.names.map((name) => ({ name, unit })))
const unit = alternatives(alike.map(({ name }) => name))
const one = alternatives([...numberWords].flatMap(([word, value]) => (value <= 12 ? word : [])))
/**
 * Digits may carry either minus sign, dots, commas and a half: "−40", "1,000.5", "1½". A half may
 * also stand alone, and so may a number word up to twelve.
 */
const number = String.raw`(?:[-−]?\d[\d.,]*(?:\s?½)?|½|${one})`
const link = alternatives(
  listed(
    `in, to, into, as, =, is how many, equals how many, are how many, nach, zu, sind wie viele, sind wieviel, en, a, à, em, para, son cuántos,
    font combien de, quanti, 是多少, 等于多少, 换成, 转换成, 转换为, 换算成, 合多少, 多少`,
  ),
)
/**
 * In "5 ft 10 in cm" the "in" is first tried as the unit of the 10, but then no link is left
 * before "cm". The match steps back, takes "in" as the link and leaves `rest` unset. The same
 * happens with `rest` in "5'10 in cm".
 */
const amount = String.raw`(?<many>${number})\s*(?<from>${unit})(?:\s*(?<more>\d[\d.,]*)\s*(?<rest>${unit})?)?`
/**
 * Lead-ins of the first form, which may be missing or follow one another: "can you please
 * convert".
 */
const asks = alternatives(
  listed(
    `what is, what's, whats, how much is, how much are, how long is, convert, change, turn, please, can you, was ist, was sind, wie viel ist, wie viel sind,
    wieviel ist, wieviel sind, rechne, rechne mir, konvertiere, wandle, bitte, cuánto es, cuánto son, cuanto es, cuanto son, convierte, pasa, por favor, combien font,
    combien fait, convertis, quanto fa, quanto fanno, converti, quanto é, quanto são, converta, 请, 把`,
  ),
)
const many = alternatives(
  listed(
    `how many, how much, wie viele, wie viel, wieviele, wieviel, cuántos, cuántas, cuantos, cuantas, combien de, quanti, quante, quantos, quantas, 多少`,
  ),
)
/**
 * Stands between the wanted unit and the amount in the second form, as "are" does in "how many ml
 * are 2 cups".
 */
const are = alternatives(
  listed(
    `is, are, in, are in, is in, are there in, make, equals, sind, ist, hat, haben, son, hay en, tiene, tienen, font, fait, y a-t-il dans, sono, sono in, ci sono in, são, tem,
    há em, 是, 等于, in an, in a`,
  ),
)
/**
 * Bound to the end of the message, so a question that goes on after the unit matches neither form.
 * "um" closes the German "wandle … um".
 */
const end = String.raw`\s*(?:please|bitte|um|por favor|呢)?[\s=?？.!。]*$`
/** For small letters: with both, the browser takes three times as long to get them ready. */
const forms = [
  new RegExp(String.raw`^(?:(?:${asks})\s*)*${amount}\s*(?:${link})\s*(?<to>${unit})${end}`, 'du'),
  new RegExp(String.raw`^(?:${many})\s*(?<to>${unit})\s*(?:${are})\s*${amount}${end}`, 'du'),
]

/**
 * The longest first, and no piece of another word. What follows is looked at once for all of them: a look of its own at each
 * takes the first message a quarter of a second.
 */
function alternatives(names: readonly string[]): string {
  const sorted = [...new Set(names)].sort((one, other) => other.length - one.length).map(escapePattern)
  // Tells by the last character: "m2", "m²" and 米 do not end in a Latin letter and go without the
  // look at what follows.
  const isLatin = (name: string) => /[a-zß-ÿ]$/i.test(name)
  const others = sorted.filter((name) => !isLatin(name))
  // The names without a Latin ending must come first. In "20 m2 in ft2" a plain "m" would
  // otherwise match and leave the 2 to be read as a second amount. The result is a bare
  // alternation, so whoever uses it has to put a group around it, and the pattern needs the u flag
  // for \p.
  return [...others, `(?:${sorted.filter(isLatin).join('|')})(?!\\p{Script=Latin})`].join('|')
}

const counts = new RegExp(number, 'u')
const longest = 80

/** What an amount is in another unit, where a message asks for that and nothing else. */
export function conversionIn(text: string, locale: string): string | null {
  // A curly apostrophe becomes the straight one that the table has for feet, and a leading ¿ goes
  // because both forms are bound to the start.
  const asked = oneLine(textOf(text).replaceAll('’', "'")).replace(/^¿/, '')
  // The forms are large, and most messages count nothing.
  const plain = asked.toLowerCase()
  if (asked.length > longest || !counts.test(plain)) return null
  // The d flag gives the start and end of each named group, and undefined for a group that took no
  // part. Without a match, both unit names stay empty and pairOf finds nothing.
  const found = forms.map((form) => form.exec(plain)?.indices?.groups).find(Boolean) ?? {}
  // Cut from the text as it was typed, since a unit without a sign is repeated in the user's
  // spelling: "2 Cups in ml" is answered with "2 Cups".
  const part = (name: string) => found[name] && asked.slice(...found[name])
  const [many = '', from = '', more, rest, to = ''] = ['many', 'from', 'more', 'rest', 'to'].map(part)
  const pair = pairOf(from, to)
  if (!pair) return null
  const [own, other] = pair
  // "5 ft 10 in cm", "5'10 in cm"
  const smaller =
    more === undefined ? null : own.sign === 'ft' ? unitsOf('inch')[0]! : (pairOf(rest ?? '', to)?.[0] ?? null)
  // A second amount only counts in a smaller unit. "10 in 5 ft in cm" is refused, and so is "5 kg
  // 10 in lbs", where nothing says what the 10 are.
  if (more !== undefined && (!smaller || smaller.worth >= own.worth)) return null
  // Everything in the first unit named: 5 ft 10 in is 5 + 10 × 0.0254 / 0.3048, about 5.8333 ft.
  const value = amountOf(many) + (smaller ? (amountOf(more!) * smaller.worth) / own.worth : 0)
  const first = value * own.worth + own.from
  // Undoes the target's scale in reverse order, beginning before worth. The 5.8333 ft are 1.778 m,
  // and divided by 0.01 that is 177.8 cm.
  const result = (first - other.from) / other.worth
  if (!Number.isFinite(result)) return null
  const told = [`${written(amountOf(many), locale)} ${own.sign || from}`]
  if (smaller) told.push(`${written(amountOf(more!), locale)} ${smaller.sign || rest}`)
  const shown = rounded(result)
  // Measured against the size of the result, so that noise of floating point still earns "=". 5 km
  // in miles is 3.10686, shown as 3.11, and gets "≈".
  const isExact = Math.abs(shown - result) < Math.abs(result) * 1e-9
  return `${told.join(' ')} ${isExact ? '=' : '≈'} **${written(shown, locale)} ${other.sign || to}**`
}

const unitsOf = (name: string): Unit[] => alike.flatMap((one) => (one.name === name.toLowerCase() ? one.unit : []))

/** "Oz" is a weight beside grams, and a volume beside millilitres. */
function pairOf(from: string, to: string): [Unit, Unit] | null {
  const pairs = unitsOf(from).flatMap((one) => unitsOf(to).map((other): [Unit, Unit] => [one, other]))
  // The first pair of one kind wins: "8 oz in ml" drops the weight and keeps the fluid ounce. A
  // unit paired with itself, as in "5 m in meters", gives null.
  return pairs.find(([one, other]) => one !== other && one.of === other.of) ?? null
}

/**
 * Reads the half apart from the rest and applies the minus last, so "-1½" is -(1 + 0.5) = -1.5 and
 * not -0.5. A lone "½" has no digits left and is 0.5.
 */
function amountOf(many: string): number {
  const half = many.includes('½') ? 0.5 : 0
  const digits = many.replace('½', '').trim()
  if (!digits) return half
  const isMinus = /^[-−]/.test(digits)
  const value = numberWords.get(digits.toLowerCase()) ?? numberOf(digits.replace(/^[-−]/, ''))
  return (isMinus ? -1 : 1) * (value + half)
}

/** Whole where that is exact, else as much as anybody measures. */
function rounded(value: number): number {
  const exact = Number(value.toFixed(4))
  if (Math.abs(exact - value) < 1e-9) return exact
  // Below 1, three significant digits are kept, as two decimals would turn 1 cm in miles into 0.
  // It comes out as 0.00000621.
  return Math.abs(value) >= 1 ? Number(value.toFixed(2)) : Number(value.toPrecision(3))
}

/**
 * Without a limit of its own, toLocaleString stops at three decimals and would show such small
 * results as 0.
 */
const written = (value: number, locale: string) =>
  value.toLocaleString(locale, { maximumFractionDigits: 10 }).replace('-', '−')
