import { oneLine, textOf } from '#rules/text'

const longest = 80

const places: readonly (readonly [place: number, words: string])[] = [
  [
    -2,
    'last but one|second[- ]to[- ]last|second last|next to last|penultimate|vorletzte[nrsm]?|pen[uú]ltim[oa]|avant-derni(?:er|ère)|倒数第二',
  ],
  [1, 'first|1st|top|erste[nrsm]?|primer[oa]?|premi(?:er|ère)|primeir[oa]|il primo|la prima|第[1一](?![\\d十])'],
  [2, 'second|2nd|zweite[nrsm]?|segund[oa]|deuxième|second[oa]|第[2二](?![\\d十])'],
  [3, 'third|3rd|dritte[nrsm]?|tercer[oa]?|troisième|terceir[oa]|terz[oa]|第[3三](?![\\d十])'],
  [4, 'fourth|4th|vierte[nrsm]?|cuart[oa]|quatrième|第四'],
  [5, 'fifth|5th|fünfte[nrsm]?|quint[oa]|cinquième|第五'],
  [-1, 'last|letzte[nrsm]?|[uú]ltim[oa]|dernier|dernière|最后一'],
]
const ordinals = places.map(([, words]) => words).join('|')
const wantsMore = new RegExp(
  `^(?:please |bitte )?(?:(?:can you )?(?:tell|give|show) me |erzähl(?:e)? mir |sag mir |cuéntame |dime )?(?:more|read|mehr|lies|más|lee|plus) ?(?:details )?(?:about|on|from|über|zu[mr]?|von|sobre|de|sur)? ?(?:the |der |die |das |den |dem |el |la |le |number |nummer |número |nr\\.? )?(?:(?<word>${ordinals})|\\[?(?<digit>[1-9])\\]?)(?: (?:one|story|article|result|page|headline|news|meldung|artikel|ergebnis|nachricht|noticia|artículo|resultado))?\\W*$`,
  'i',
)
const aThing =
  '(?:one|story|article|result|page|link|headline|news|item|source|meldung|artikel|ergebnis|nachricht|quelle|noticia|artículo|resultado|enlace)'
const the = '(?:the |der |die |das |den |dem |el |la |le |number |nummer |número |nr\\.? |no\\.? |#)?'
/** "What about the first one?" also speaks of things that were compared, so only an item with a source is meant. */
const speaksOfItem = new RegExp(
  `^[¿¡]?(?:(?:and|und|y|et|ok|so) )?(?:(?:what|how) about |was ist mit |qué tal |(?:please |bitte )?(?:open|show me|summari[sz]e|read|explain|öffne|zeig(?:e)? mir|lies|abre|resume|lee) |what does |what is |was (?:steht|sagt) |qué dice )?(?:in |im |en )?${the}(?:(?<word>${ordinals})|(?<digit>[1-9]))(?: ${aThing})?(?: (?:say|say about it|about|please|bitte|zusammen|vor|auf|por favor))?\\W*$`,
  'i',
)
const wantsMoreInChinese =
  /^(?:详细|詳細)?(?:说说|說說|讲讲|講講|看看|读一下)?(?<word>第[一二三四五]|最后一)(?:个|個|条|條|篇)(?:详细|詳細|的详情|说说|讲讲|呢)?[。？?]?$/

const namedPlaces = places.map(([place, words]) => {
  // Chinese leaves no gap between words.
  const [others, chinese] = [words.replace(/\|[^|]*$/, ''), words.split('|').at(-1)]
  return [place, new RegExp(`(?<!\\p{L})(?:${others})(?!\\p{L})|${chinese}`, 'iu')] as const
})

/** “Ensimmäinen”, “második”: those of other languages that are no other word as well, as “drugi” and “andra” are. */
const elsewhere: readonly (readonly [place: number, words: RegExp])[] = [
  [
    1,
    /(?<!\p{L})(?:eerste|första|første|pierwsz\p{L}+|prvn[ií]\p{L}{0,3}|első\p{L}{0,3}|ensimmäi\p{L}+|birinci\p{L}{0,4}|перв(?:ый|ая|ое|ого|ую|ой)|перш(?:ий|а|е|ого|у|ої)|πρώτ\p{L}+|pertama)(?!\p{L})|最初の|(?<![\d十])[1一](?:番目|つ目)|첫 ?번째|الأول/iu,
  ],
  [
    2,
    /(?<!\p{L})(?:tweede|második\p{L}{0,3}|ikinci\p{L}{0,4}|втор(?:ой|ая|ое|ого|ую)|δεύτερ\p{L}+|kedua|a doua|al doilea)(?!\p{L})|(?<![\d十])[2二](?:番目|つ目)|두 ?번째|الثاني/iu,
  ],
  [
    3,
    /(?<!\p{L})(?:derde|tredje|trzeci\p{L}{0,3}|třetí\p{L}{0,3}|harmadik\p{L}{0,3}|kolma(?:s|nnen)|üçüncü\p{L}{0,4}|трет(?:ий|ья|ье|ьего|ью|я|є|ього)|ketiga|a treia|al treilea)(?!\p{L})|(?<![\d十])[3三](?:番目|つ目)|세 ?번째|الثالث/iu,
  ],
  [
    -1,
    /(?<!\p{L})(?:laatste|sista|sidste|siste|ostatni\p{L}{0,3}|posledn[ií]\p{L}{0,3}|utolsó\p{L}{0,3}|viimei\p{L}+|sonuncu\p{L}{0,4}|последн\p{L}+|останн\p{L}+|τελευταί\p{L}+|terakhir)(?!\p{L})|最後の|마지막|الأخير/iu,
  ],
]

/** "The second one", as 2, and the last as -1. */
export function ordinalIn(text: string): number | null {
  return [...namedPlaces, ...elsewhere].find(([, words]) => words.test(text))?.[0] ?? null
}

/** "The second and the fifth", "2 and 5" */
export function ordinalsIn(text: string): number[] {
  const named = namedPlaces.flatMap(([place, words]) => (words.test(text) ? place : []))
  const counted = (text.match(/(?<![\p{L}\d.,:/-])\d{1,2}(?![\p{L}\d%€$:/-]|[.,]\d)/gu) ?? []).map(Number)
  return [...new Set([...named, ...counted.filter((place) => place > 0)])]
}

/** "Tell me more about the second": the place of a source in the last answer, -1 for its last. */
export function sourceMeant(text: string): number | null {
  return placeIn(text, [wantsMore, wantsMoreInChinese])
}

/** "And the second one?": the place of something that the last answer lists. A number alone may answer a question. */
export function itemMeant(text: string): number | null {
  return /^\W*\d\W*$/.test(text) ? null : placeIn(text, [speaksOfItem])
}

function placeIn(text: string, patterns: readonly RegExp[]): number | null {
  const message = oneLine(textOf(text))
  if (message.length > longest) return null
  const found = patterns.map((pattern) => pattern.exec(message)).find((match) => match)
  const { word = '', digit } = found?.groups ?? {}
  if (digit) return Number(digit)
  return (word && places.find(([, words]) => new RegExp(`^(?:${words})$`, 'i').test(word))?.[0]) || null
}

/** The number of the source behind the first, second or last item of an answer: it may list them in an order of its own. */
export function sourceOfItem(answer: string, place: number): number | null {
  const items = answer.split(/^(?:[-*+•]|\d+[.)]|#{2,4}(?= ?\d+[.)]))\s+/m).slice(1)
  const item = items.at(place > 0 ? place - 1 : place)
  const number = items.length > 1 && item ? /\[(\d{1,2})\](?!\()/.exec(item)?.[1] : undefined
  return number ? Number(number) : null
}
