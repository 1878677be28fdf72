const codes =
  'eur|usd|chf|sfr|gbp|jpy|cny|rmb|inr|krw|sek|nok|dkk|isk|pln|zł|czk|kč|kc|huf|ron|bgn|rub|uah|aud|cad|nzd|sgd|hkd|twd|thb|idr|myr|vnd|brl|mxn|ars|clp|zar|ils|aed|ngn|kes|ksh|kr|rs|tl|rp'
const words =
  'euros?|dollars?|dólar(?:es)?|dolar(?:es)?|pounds?|pfund|franken|francs?|franchi|fr\\.|kronen|kroner|kronor|korun|złotych|zloty|rupees?|rupien|yen|yuan|lira|rubel|rubles?|pesos?|reais|forint|cents?|ct|rappen|pence'

/**
 * A sum of money as people write it, also in folded text: "€48", "CHF 48.50", "48,- Euro", "4800円". "Fr. 24.12." is a
 * Friday, and "Fr. 8.00–12.00" when a shop is open.
 */
export const price: RegExp = new RegExp(
  [
    String.raw`\p{Sc}\s?\d`,
    String.raw`(?<!\p{L})(?:${codes})\.?\s?\d`,
    String.raw`(?<!\p{L})fr\.\s?\d[\d'’]*\.(?:\d\d(?!\s?(?:uhr|[-–.\d]))|[-–])`,
    String.raw`\d(?:[.,][-–—]+)?\s?(?:\p{Sc}|[元円圆원]|(?:${codes}|${words})(?!\p{L}))`,
    String.raw`\d,[-–—]`,
  ].join('|'),
  'iu',
)
