/*
 * Reads a short message as arithmetic and answers with the sum and its result, or with null once a
 * step finds something it can't read. `exactSum` removes the words of asking, turns words for
 * operators into signs and settles what commas and points mean. `resultOf` splits the string that
 * is left into tokens and works through them by recursive descent on bigint fractions; `written`
 * turns the last fraction into decimals. In between, a point is the only decimal mark, and commas
 * come back in the finished line.
 */
import { anyOf } from '#rules/phrases'
import { oneLine, textOf } from '#rules/text'

/** A fraction, so that nothing is lost on the way. */
interface Exact {
  over: bigint
  under: bigint
}

const asks = anyOf(
  `what is, what's, whats, what’s, how much is, how much are, how much's, calculate, compute, work out, please, was ist, was sind, was macht, was ergibt,
  wie viel ist, wieviel ist, wie viel sind, wieviel sind, wie viel macht, was kosten, was kostet, wie viel kosten, wie viel kostet, berechne, rechne, bitte, cuánto es, cuánto son, cuanto es, cuanto son,
  calcula, cuánto cuestan, combien font, combien fait, combien coûtent, calcule, quanto costano, quanto fa, quanto è, quanto é, quanto e, hoeveel is`,
  'gi',
)
const asksElsewhere = /计算|計算|等于多少|等於多少|是多少|多少|はいくつ|は？|[=?？.!。\s¿]+$|^¿/g

/** "15% of" has a sign of its own: a bare "%" may be a remainder. */
const words: readonly (readonly [RegExp, string])[] = [
  [anyOf('to the power of, hoch, elevado a, puissance, alla', 'gi'), '^'],
  [/\*\*/g, '^'],
  [anyOf('multiplied by, times, mal, multipliziert mit, multiplicado por, por, fois, per, keer', 'gi'), '*'],
  [/[×·]|(?<=\d\s?)x(?=\s?\d)|乘以|乘/gi, '*'],
  [
    anyOf(
      'divided by, geteilt durch, dividiert durch, durch, dividido por, dividido entre, entre, divisé par, diviso, gedeeld door',
      'gi',
    ),
    '/',
  ],
  [/[÷]|除以/g, '/'],
  [anyOf('plus, más, mais, più', 'gi'), '+'],
  [/加/g, '+'],
  [
    anyOf(
      'square root of, root of, sqrt, wurzel aus, wurzel von, quadratwurzel aus, quadratwurzel von, raíz cuadrada de, raiz cuadrada de, racine carrée de, radice quadrata di, raiz quadrada de',
      'gi',
    ),
    '√',
  ],
  [/根号|平方根/g, '√'],
  [anyOf('minus, menos, moins, meno', 'gi'), '-'],
  [/[−–]|减|減/g, '-'],
  [
    /\s*(?:%|percent|prozent|por ciento|pour cent|per cento|por cento)\s*(?:of|von|vom|de|du|di|del|da)(?![a-z])/gi,
    '‰',
  ],
]

const longest = 160
const mostDigits = 200

/**
 * What comes out of a message that is a sum and nothing else. Null for everything else, also for "9-5", "24/7" and a date,
 * which only look like one. "2 + 1" may be an answer to "For how many?": then only what asks for the result is one.
 */
export function exactSum(text: string, mayAnswer = false, locale = 'en'): string | null {
  const message = oneLine(textOf(text))
  if (message.length > longest || !/\d/.test(message)) return null
  const said = message.replace(asks, ' ').replace(asksElsewhere, ' ').trim()
  // Closing marks alone don't count as asking: "9-5?" is the same on both sides and stays unasked,
  // while "what is 9-5" loses its opening words and differs.
  const isAsked = said !== message.replace(/[=?？.!\s]+$/, '').trim()
  let sum = said
  for (const [word, sign] of words) sum = sum.replace(word, ` ${sign} `)
  // How the locale writes a half tells its decimal mark: "0,5" in German, "0.5" in English.
  const writesCommas = new Intl.NumberFormat(locale).format(0.5).includes(',')
  // "1.250" is more than a thousand there, and "0.125" nowhere.
  const thousands = writesCommas ? /(?<![\d.,])[1-9]\d{0,2}(?:\.\d{3})+(?![\d.])/g : /$^/g
  const plain = sum.replace(/\s+/g, '').replace(thousands, (number) => number.replaceAll('.', ''))
  // "1,234" has a thousand, and "0,125" less than one. Both kinds in one sum may mean anything.
  sum = writesCommas ? plain : plain.replace(/(?<=\d)(?<!(?<!\d)0),(?=\d{3}(?!\d))/g, '')
  // If the string is unchanged, no comma was taken out as a thousands mark, so those left can be
  // decimal ones. In English "12,5*1,125" loses the second comma, keeps the first and is refused
  // by the next check.
  const hasCommas = sum === plain && /\d,\d/.test(sum) && !sum.includes('.')
  if (hasCommas) sum = sum.replaceAll(',', '.')
  if (!/^[\d.()+\-*/^‰√]+$/.test(sum) || !/\d\)*[+\-*/^‰]|√/.test(sum)) return null
  // Without spaces or a question these may be anything, and so may a range of years or pages.
  if (!isAsked && (/^[\d./-]+$/.test(said) || /^\d+-\d+$/.test(sum))) return null
  // Matters only when the message may be an answer: four digits in a row, a power, a percentage, a
  // root, or decimals next to "*" or "/" are taken for a sum all the same.
  const isHard = /\d{4}|[\^‰√]|\d\.\d+\)*[*/]|[*/]\(*\d+\.\d/.test(sum)
  const result = isAsked || isHard || !mayAnswer ? resultOf(sum) : null
  const told = result && `${spaced(sum)} ${result.isWhole ? '=' : '≈'} **${result.text}**`
  return told && (hasCommas || writesCommas) ? told.replaceAll('.', ',') : told
}

const spaced = (sum: string) =>
  sum
    .replaceAll('‰', '% × ')
    .replace(/(?<=[\d)])[+\-*/]/g, (sign) => ` ${{ '*': '×', '/': '÷', '-': '−' }[sign] ?? sign} `)

function resultOf(sum: string): { text: string; isWhole: boolean } | null {
  const tokens = sum.match(/\d+(?:\.\d+)?|[()+\-*/^‰√]/g) ?? []
  // The match skips a stray point, so "1.2.3" joins to "1.23" and is given up here.
  if (tokens.join('') !== sum) return null
  let at = 0
  // Moves the shared `at` on only when the sign fits, so a level that finds none of its own leaves
  // the token to the level that called it.
  const next = (...signs: string[]) => (signs.includes(tokens[at] ?? '') ? tokens[at++] : undefined)

  const terms = (): Exact | null => {
    let value = factors()
    for (let sign = next('+', '-'); sign && value; sign = next('+', '-')) {
      const other = factors()
      if (!other) return null
      const over = sign === '+' ? other.over : -other.over
      value = { over: value.over * other.under + over * value.under, under: value.under * other.under }
    }
    return value
  }
  const factors = (): Exact | null => {
    let value = power()
    for (let sign = next('*', '/', '‰'); sign && value; sign = next('*', '/', '‰')) {
      const other = power()
      if (!other || (sign === '/' && other.over === 0n)) return null
      const [over, under] = sign === '/' ? [other.under, other.over] : [other.over, other.under]
      // A percentage is a product over 100: 15‰80 gives 1200 over 100, which is 12.
      value = { over: value.over * over, under: value.under * under * (sign === '‰' ? 100n : 1n) }
    }
    return value
  }
  const power = (): Exact | null => {
    // The minus takes the whole power, so -2^2 is -4.
    if (next('-')) {
      const value = power()
      return value && { ...value, over: -value.over }
    }
    const value = single()
    if (!value || !next('^')) return value
    // Calling itself groups from the right: 2^3^2 is 2^9, which is 512.
    const exponent = power()
    if (exponent?.under !== 1n || exponent.over < 0n) return null
    // Has to come before the power is worked out. In 9^9^9 the upper 9^9 passes with 9 digits, but
    // 9 to the 387420489th would have hundreds of millions and is refused.
    const digits = Math.max(`${value.over}`.length, `${value.under}`.length) * Number(exponent.over)
    return digits > mostDigits ? null : { over: value.over ** exponent.over, under: value.under ** exponent.over }
  }
  const single = (): Exact | null => {
    if (next('√')) return rootOf(single())
    if (next('(')) {
      const value = terms()
      return next(')') ? value : null
    }
    const token = tokens[at++] ?? ''
    if (!/^\d/.test(token)) return null
    const [whole = '', part = ''] = token.split('.')
    return { over: BigInt(whole + part), under: 10n ** BigInt(part.length) }
  }

  // Tokens left over, as in "2(3)+1", mean that the text was no proper sum.
  const value = terms()
  return value && at === tokens.length ? written(value) : null
}

/** To twice as many digits as are shown. */
function rootOf(value: Exact | null): Exact | null {
  if (!value || value.over < 0n) return null
  const under = value.under * 10n ** BigInt(2 * places)
  // The value times `under` squared, so that its whole root is the wanted root times `under`.
  const square = (value.over * under * under) / value.under
  // For a positive number, Newton's steps come down to the whole root only from a start that isn't
  // below it, which this power of two ensures. The loop ends when a step gets no smaller.
  let root = 1n << BigInt(Math.ceil(square.toString(2).length / 2))
  for (let next = (root + square / root) / 2n; next < root; next = (root + square / root) / 2n) root = next
  return { over: square === 0n ? 0n : root, under }
}

const places = 10

function written({ over, under }: Exact): { text: string; isWhole: boolean } {
  const isNegative = over < 0n !== under < 0n && over !== 0n
  const [top, bottom] = [over < 0n ? -over : over, under < 0n ? -under : under]
  const scale = 10n ** BigInt(places)
  const scaled = (top * scale + bottom / 2n) / bottom
  // The padding keeps zeros that follow the point: 1/80 leaves 125000000 here, which has to become
  // "0125" and not "125".
  const part = `${scaled % scale}`.padStart(places, '0').replace(/0+$/, '')
  const text = `${isNegative ? '−' : ''}${scaled / scale}${part && `.${part}`}`
  // True when ten places hold the value without a remainder, so 156.25 counts as well as 12, and
  // 1000/7 does not.
  return { text, isWhole: (top * scale) % bottom === 0n }
}
