/**
 * Evaluates a typed sum by recursive descent. calculate splits the text into tokens and read walks
 * them once: sum asks product, product asks power, power asks unary, and unary returns to sum for
 * a bracket. They share the cursor place, which only moves forward. A misfit yields NaN, and a
 * value that isn't finite ends as a message.
 */
const unknownSigns = 'Use numbers, brackets and the operators +, -, *, /, % and ^.'
const unsafe = 'The calculation could not be evaluated safely.'

/** The value of a sum as one writes it, or what is wrong with it. A minus binds before a power: -2^2 is 4. */
export function calculate(expression: string): number | string {
  const tokens = expression.match(/\d+(?:\.\d+)?|\S/g) ?? []
  if (tokens.length === 0 || !tokens.every((token) => /^(?:\d.*|[-()+*/%^])$/.test(token))) return unknownSigns
  const value = read(tokens)
  return Number.isFinite(value) ? value : unsafe
}

/** Not a number whenever something doesn't fit. */
function read(tokens: readonly string[]): number {
  let place = 0
  const take = (...signs: string[]): string | undefined =>
    signs.includes(tokens[place] ?? '') ? tokens[place++] : undefined
  const chain =
    (next: () => number, signs: Readonly<Record<string, (left: number, right: number) => number>>) => () => {
      // Signs of one rank apply from left to right: 10-4-3 is (10-4)-3, so 3.
      let value = next()
      for (let sign = take(...Object.keys(signs)); sign; sign = take(...Object.keys(signs)))
        value = signs[sign]!(value, next())
      return value
    }
  const unary = (): number => {
    const sign = take('+', '-', '(')
    if (sign === '+') return unary()
    if (sign === '-') return -unary()
    if (sign === '(') {
      const value = sum()
      return take(')') ? value : Number.NaN
    }
    const token = tokens[place++] ?? ''
    return /^\d/.test(token) ? Number(token) : Number.NaN
  }
  const power = (): number => {
    const base = unary()
    // The right side calls power again, so 2^3^2 is 2^9, or 512.
    return take('^') ? base ** power() : base
  }
  const product = chain(power, {
    '*': (left, right) => left * right,
    '/': (left, right) => (right === 0 ? Number.NaN : left / right),
    '%': (left, right) => left % right,
  })
  const sum = chain(product, { '+': (left, right) => left + right, '-': (left, right) => left - right })
  const value = sum()
  // Leftover tokens void the value: "2 3" stops at place 1 of 2.
  return place === tokens.length ? value : Number.NaN
}
