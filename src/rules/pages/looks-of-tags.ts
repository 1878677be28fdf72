import { colourOf, isUnseen, type Look as Seen, unclear } from '#rules/pages/unseen'

/** How a place in a mail looks. */
export interface Look extends Seen {
  isClosed?: boolean
  /** Far beside the page, where many a page has a few words for those who can't see it. */
  isAside?: boolean
  isInvisible?: boolean
  /** Perhaps nobody sees it. */
  isOdd?: boolean
  /** So many lines are seen of it, and no more. */
  lines?: number
  /** It may lie on what stands before it. */
  isCover?: boolean
}

/** Null where it is so odd that its words may not be seen. */
type Property = (value: string, all: string) => Look | null

/** Whatever these say, the words are seen. A property that stands nowhere on this page may hide them. */
const plain = new RegExp(
  `^(?:${[
    'font-(?:family|weight|style|variant.*|feature-settings|stretch|kerning|optical-sizing|synthesis|smoothing|display)|src|unicode-range',
    'text-(?:align.*|decoration.*|transform|rendering|shadow|overflow|size-adjust|underline.*|justify|wrap.*|emphasis.*|autospace|stroke.*)',
    'line-break|white-space.*|word-.*|overflow-wrap|hyphens|quotes|tab-size|direction|writing-mode|orphans|widows|vertical-align',
    'padding.*|border.*|outline.*|box-.*|margin|margin-(?:top|bottom|right|block.*|inline.*)|(?:min|max)-(?:inline-size|block-size)',
    'min-width|min-height|float|clear|table-layout|caption-side|empty-cells|list-style.*|align-.*|justify-.*|place-.*|flex.*|grid.*',
    '(?:row-|column-)?gap|column.*|order|object-.*|page.*|break-.*|cursor|transition.*|resize|user-select|pointer-events|scroll.*',
    'appearance|caret-color|color-scheme|color-adjust|print-color-adjust|accent-color|counter-.*|will-change|size|nbsp-mode|speak.*',
    'tap-highlight-color|osx-font-smoothing|interpolation-mode|background-(?:position.*|repeat|size|origin|attachment|clip)|overflow.*',
    'position|z-index|panose-1|tab-interval|tab-stops|layout-grid.*|text-autospace|punctuation-.*|margins?|orientation|content|isolation|lines?|all',
    'line-clamp|hyphen.*|marks|bleed|aspect-ratio|backdrop-filter|hanging-punctuation|touch-action|overscroll.*|ruby.*|fill|stroke.*|mso-.*|-.*',
  ].join('|')})$`,
)

const only = (isPlain: boolean): Look | null => (isPlain ? {} : null)
/** "0", "0px 0px", "none": as if nothing was said. */
const isNothing = (value: string) =>
  /^(?:none|auto|normal|initial|unset|inherit|revert|visible|(?:0[a-z%]*)+|1|100%)$/.test(value)
const nothing: Property = (value) => only(isNothing(value))

const inPixels = (value: string) => Number.parseFloat(value) * (/em$/.test(value) ? 16 : /pt$/.test(value) ? 1.3 : 1)
/** For those who can't see the page, many a one has a few words in a box of one dot. */
const closed: Property = (value, all) => {
  if (inPixels(value) >= 5 || !cutsOff.test(all)) return {}
  return /position:absolute/.test(all) ? { isAside: true } : { isClosed: true }
}
const cutsOff = /overflow(?:-[xy])?:(?:hidden|clip)/
const low: Property = (value, all) => {
  const isCut = cutsOff.test(all) && /^[\d.]+(?:px|pt|r?em)$/.test(value)
  return { ...closed(value, all), ...(isCut && { lines: Math.max(1, Math.round(inPixels(value) / usualLine)) }) }
}
const usualLine = 18

/** "-9999px", "-100vw" */
const isFar = (value: string) => Number.parseFloat(value) <= (/^-[\d.]+(?:px|pt)/.test(value) ? -500 : -50)
/** The other way, a page goes on for as long as anybody reads, but not beside the screen. */
const isFarOff = (value: string) => isFar(value) || inPixels(value) > 3000
const beside: Property = (value, all) => ({
  isAside: isFarOff(value) && /position:(?:absolute|fixed|relative)/.test(all),
})
const pushedOut: Property = (value) => ({ isAside: isFarOff(value) })

const ground: Property = (value) => {
  if (/url\(|gradient|var\(/.test(value)) return { ground: unclear }
  return /^(?:none|transparent|inherit|initial|unset|rgba\(.*,0\)|$)/.test(value)
    ? {}
    : { ground: colourIn(value) || unclear }
}
const letters: Property = (value) => {
  const colour = colourIn(value)
  return colour === undefined ? null : colour ? { colour } : {}
}

/** What may hide words or not, as it is set. */
const properties: Readonly<Record<string, Property>> = {
  display: (value) => ({ isGone: value === 'none' }),
  opacity: (value) => (Number.parseFloat(value) < (value.endsWith('%') ? 20 : 0.2) ? { isClosed: true } : {}),
  ...{ height: low, 'max-height': low, 'block-size': low, 'max-block-size': low },
  ...{ width: closed, 'max-width': closed, 'inline-size': closed, 'max-inline-size': closed },
  visibility: (value) => ({ isInvisible: /^(?:hidden|collapse)$/.test(value) }),
  ...{ left: beside, top: beside, right: beside, bottom: beside, inset: beside },
  ...{ 'text-indent': pushedOut, 'margin-left': pushedOut },
  // "1em" is as small as what is around it.
  'font-size': (value) => {
    const isShare = /(?<!r)em$|%$/.test(value)
    const isTiny = Number.parseFloat(value) < (/p[xt]$/.test(value) ? 4 : /%$/.test(value) ? 30 : 0.3)
    return isShare && !isTiny ? {} : { isTiny }
  },
  // “font: 0/0 a”
  font: (value) => ({ isTiny: /(?<![\d.])(?:0\/|[0-3](?:\.\d+)?p[xt])/.test(value) }),
  // Whoever reads it in Outlook doesn't see it, and all others do.
  'mso-hide': (value) => only(value !== 'all'),
  'mso-style-textfill-fill-color': (value) => only(!/^(?:white|#f)/.test(value)),
  'line-height': (value, all) => only(Number.parseFloat(value) !== 0 || !cutsOff.test(all)),
  'letter-spacing': (value) => only(value === 'normal' || inPixels(value) > -3),
  ...{ color: letters, 'text-fill-color': letters, '-webkit-text-fill-color': letters },
  ...{ background: ground, 'background-color': ground, 'background-image': ground },
  'unicode-bidi': (value) => only(!value.includes('override')),
  transform: (value) =>
    only(
      isNothing(value) ||
        /^(?:(?:translate[xyz3d]*\((?:-?\d{1,2}(?:\.\d+)?(?:px|%|em)?,?)+\)|rotate\(-?\d{1,2}(?:\.\d+)?deg\)))+$/.test(
          value,
        ),
    ),
  filter: (value) => only(isNothing(value) || /^(?:drop-shadow|progid)/.test(value)),
  zoom: (value) => only(isNothing(value) || Number.parseFloat(value) > 0.5),
  'content-visibility': (value) => only(value !== 'hidden'),
  ...Object.fromEntries(
    [
      'clip',
      'clip-path',
      'mask',
      'mask-image',
      'mix-blend-mode',
      'rotate',
      'scale',
      'translate',
      'animation',
      'animation-name',
      'offset-path',
      'contain',
      'perspective',
    ].map((name) => [name, nothing]),
  ),
}

const named: Readonly<Record<string, string>> = {
  ...{ black: '000000', red: 'ff0000', blue: '0000ff', green: '008000', yellow: 'ffff00', navy: '000080' },
  ...{ gray: '808080', grey: '808080', silver: 'c0c0c0', maroon: '800000', orange: 'ffa500', purple: '800080' },
  ...{ teal: '008080', darkblue: '00008b', darkred: '8b0000', darkgreen: '006400', dimgray: '696969', brown: 'a52a2a' },
  ...{ windowtext: '000000', canvastext: '000000', linktext: '0000ff', white: 'white' },
}

const hex = (part: number) => Math.min(255, Math.round(part)).toString(16).padStart(2, '0')

/** Undefined for a colour that isn't known here: it may be as white as the paper. */
function colourIn(value: string): string | undefined {
  const [, digits = ''] = /^#([\da-f]{3,8})$/.exec(value) ?? []
  if (digits) return colourOf(digits.length < 6 ? digits.slice(0, 3).replace(/./g, '$&$&') : digits.slice(0, 6))
  if (/^(?:inherit|currentcolor|initial|unset|revert|auto|)$/.test(value)) return ''
  const [, form = '', all = ''] = /^(rgb|hsl)a?\(([^)]*)\)$/.exec(value) ?? []
  const parts = all
    .split(/[,/]/)
    .map((part) => Number.parseFloat(part) * (form === 'rgb' && part.includes('%') ? 2.55 : 1))
  const [one = 0, other = 0, third = 0, clear = 1] = parts
  if (!form) return value === 'transparent' ? value : named[value]
  if (clear < 0.2) return 'transparent'
  // Written without commas, which are gone with the blanks.
  if (parts.length < 3) return undefined
  if (form === 'rgb') return colourOf([one, other, third].map(hex).join(''))
  const light = third / 100
  const strong = (other / 100) * Math.min(light, 1 - light)
  const part = (from: number) => {
    const at = (from + one / 30) % 12
    return hex(255 * (light - strong * Math.max(-1, Math.min(at - 3, 9 - at, 1))))
  }
  return colourOf([0, 8, 4].map(part).join(''))
}

const without = (text: string, start: string, end: string) =>
  text
    .split(start)
    .map((part, at) => (at === 0 ? part : part.split(end).slice(1).join(end)))
    .join(' ')
const withoutNotes = (style: string) => without(style, '/*', '*/').toLowerCase()

export function lookOf(style: string): Look {
  const all = withoutNotes(style)
    .replace(/(?<=[\d%]) +(?=[\d.])/g, ',')
    .replace(/!important|\s/g, '')
    // A picture of a single dot is a colour that isn't known.
    .replace(/url\(["']?data:[^)]{0,300}\)/g, 'none')
  return Object.assign(
    {},
    ...all.split(';').map((part) => {
      const at = part.indexOf(':')
      if (at < 0) return {}
      const [name, value] = [part.slice(0, at).replace(/^-(?:webkit|moz|ms|o)-/, ''), part.slice(at + 1)]
      const judge = Object.hasOwn(properties, name) ? properties[name]! : plain.test(name) ? () => ({}) : nothing
      return judge(value, all) ?? { isOdd: true }
    }),
    // The ground shows through its letters.
    all.includes('background-clip:text') && { colour: '' },
    over.test(all) && !clear.test(all) && { isCover: true },
  )
}

export const isShown = (look: Look): boolean => !(look.isClosed || look.isAside || look.isInvisible || isUnseen(look))

/** Something of some height that is put in its place by itself, and through which nothing is seen. */
const over =
  /(?=.*position:(?:absolute|fixed))(?=.*background(?:-color)?:(?!none|transparent|url))(?:^|.*;)(?:inset:|height:(?:1[5-9]|[2-9]\d|\d{3}|[\d.]+r?em))/
const clear = /background[^;]*(?:rgba|hsla|gradient)\(|opacity:0?\./

/** For what stands within others, as "div.offer > p": these, from the outermost, each by what it is called. */
interface Rule {
  around: string[][]
  own: string[]
  look: Look
}

/** Of a kind or a class, how all look, and the rules for those at certain places. */
export interface Sheet {
  looks: Map<string, Look>
  rules: Map<string, Rule[]>
  /** Those that were looked at, as they stand there. */
  tags: Map<string, Tag>
  /** How many were looked at. */
  count: number
}

/** Of one kind. No mail that is read by people has as many. */
const mostRules = 40

/** "td.offer#x[lang]:first-child" */
const namesOf = (compound: string): string[] => compound.match(/^[a-z][\w-]*|[.#][\w-]+|\[[\w-]+/g) ?? []

/** Whether what stands in there holds for any screen that people read a mail on. */
function isForAll(condition: string): boolean {
  if (
    /print|speech|prefers|orientation|resolution|ratio|hover|pointer|keyframes|font-face|page|-ms-|-webkit-/.test(
      condition,
    )
  )
    return false
  return Array.from(condition.matchAll(/(min|max)-(?:device-)?(?:width|height)\s*:\s*([\d.]+)/g)).every(
    ([, edge, size]) => (edge === 'min' ? Number(size) < 300 : Number(size) > 2500),
  )
}

/** "--soft: white", and then "color: var(--soft)". */
function withNames(css: string): string {
  const values = new Map(
    Array.from(css.matchAll(/(--[\w-]{1,60})\s*:\s*([^;{}]{1,200})/g), ([, name, value]) => [name!, value!.trim()]),
  )
  return values.size === 0
    ? css
    : css.replace(/var\(\s*(--[\w-]{1,60})\s*(?:,[^()]{0,60})?\)/g, (use, name: string) => values.get(name) ?? use)
}

/** What a page says of its elements. What holds for some screens alone hides nothing. */
export function stylesIn(html: string): Sheet {
  const sheet: Sheet = { looks: new Map(), rules: new Map(), tags: new Map(), count: 0 }
  // What stands in a note for one program holds for no other.
  const sheets = without(html, '<!--[', '-->')
    .split(/<style\b[^>]{0,300}>/i)
    .slice(1)
  const all = sheets.map((part) => part.slice(0, part.search(/<\/style|$/i))).join('}')
  let isForSome = false
  for (const piece of withNames(withoutNotes(all)).split('}')) {
    const parts = piece.split('{')
    const condition = parts.length > 2 || parts[0]!.trim().startsWith('@') ? parts.shift()! : ''
    if (condition) isForSome = !isForAll(condition)
    else if (parts.length === 1) isForSome = false
    if (parts.length < 2 || isForSome) continue
    const look = lookOf(parts.at(-1)!)
    for (const selector of parts.at(-2)!.split(',')) {
      const [own, isBeside] = [selector.trim().replace(besides, ''), besides.test(selector.trim())]
      if (!isBeside) addRule(sheet, own, look)
      // "1", before the 500 that stands there
      else if (own && writes.test(parts.at(-1)!)) addRule(sheet, own, { isOdd: true })
    }
  }
  return sheet
}

const besides = /::?(?:before|after)$/
/** Not an arrow, the letter of an icon font or a number that is counted. */
const writes = /(?:^|[;\s])content\s*:[^;]*["'][^"'\\]*[\p{L}\d]/u

function addRule({ looks, rules }: Sheet, selector: string, look: Look): void {
  // These are no words of the mail.
  if (selector.includes('::') || /:(?:before|after|first-l)/.test(selector)) return
  if (/^[\w-]*[.#]?[\w-]+$/.test(selector)) {
    looks.set(selector, { ...looks.get(selector), ...look })
    return
  }
  // What stands beside an element isn't around it.
  const compounds = selector
    .replace(/[^\s>+~]{1,200}\s*[+~]/g, '')
    .trim()
    .split(/[\s>]+/)
    .map(namesOf)
  const own = compounds.pop() ?? []
  const key = own.at(-1) ?? '*'
  const known = rules.get(key) ?? []
  // Which of several is meant, as by ":first-child", is not looked for.
  const isSome = /:(?!link|visited|root)|[+~=]/.test(selector) && !isShown(look)
  if (known.length < mostRules)
    rules.set(key, [...known, { around: compounds, own, look: isSome ? { isOdd: true } : look }])
}

const attribute = /([\w:@.-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g

/** Elements whose words are shown. One that a page has made up is as well: these have a "-" or a ":" in their names. */
const shownElements = new Set(
  (
    'a abbr acronym address article aside b big blockquote body button caption center cite code col colgroup dd del details dfn dir div dl dt em ' +
    'fieldset figcaption figure font footer form h1 h2 h3 h4 h5 h6 head header hgroup hr html i img input ins kbd label legend li main map mark menu ' +
    'meta nav nobr ol optgroup option output p pre q rb rt rtc ruby s samp search section select small span strike strong style sub summary sup svg g ' +
    'text tspan table tbody td textarea tfoot th thead time title tr tt u ul var wbr link base area br source math mi mn mo mrow msup msub mfrac'
  ).split(' '),
)

/** An element by all that a rule may call it. */
export interface Tag {
  names: Set<string>
  look: Look
  /** The same for all that are alike, within others that are alike. */
  place: number
}

/** An element by itself: what the page says of all that are like it, and what it says in its tag. */
interface Known {
  names: Set<string>
  ofKind: Look
  own: Look
}

function knownTag(name: string, inside: string, { looks }: Sheet): Known {
  const isKnown = shownElements.has(name) || /[-:]/.test(name)
  const said = new Map(
    Array.from(inside.matchAll(attribute), ([, key, ...values]) => [key!.toLowerCase(), values.find(Boolean) ?? '']),
  )
  // Any other that a browser doesn't know changes nothing.
  const isOdd = !isKnown || said.has('popover')
  const classes = (said.get('class') ?? '').toLowerCase().split(/\s+/).filter(Boolean)
  const id = `#${said.get('id')?.toLowerCase()}`
  const [colour, behind] = [said.get('color'), said.get('background') ? 'url(' : said.get('bgcolor')]
  const ofKind = Object.assign(
    // Links have a colour of their own.
    { ...(name === 'a' && { colour: 'blue' }), ...(isOdd && { isOdd: true }) },
    colour && letters(colour.toLowerCase(), ''),
    behind && ground(behind.toLowerCase(), ''),
    ...[name, ...classes.flatMap((one) => [`.${one}`, `${name}.${one}`]), id].map((kind) => looks.get(kind)),
  )
  const own = { ...lookOf(said.get('style') ?? ''), ...(said.has('hidden') && { isGone: true }) }
  const names = new Set([name, ...classes.map((one) => `.${one}`), id, ...Array.from(said.keys(), (key) => `[${key}`)])
  return { names, ofKind, own }
}

/** What a tag says of its own look, after what the page says of all that are like it, or stand in such a place. */
export function lookOfTag(name: string, inside: string, sheet: Sheet, around: readonly Tag[]): Tag {
  // Most tags of a long page are like others in such a place.
  const source = `${around.at(-1)!.place} ${name} ${inside}`
  const known = sheet.tags.get(source)
  if (known) return known
  const tag = { ...newTag(name, inside, sheet, around), place: ++sheet.count }
  if (sheet.tags.size < mostTags && source.length < longestKnown) sheet.tags.set(source, tag)
  return tag
}

function newTag(name: string, inside: string, sheet: Sheet, around: readonly Tag[]): Omit<Tag, 'place'> {
  const { names, ofKind, own } = knownTag(name, inside, sheet)
  const holds = ({ around: outer, own: self }: Rule) => {
    if (!self.every((one) => names.has(one))) return false
    let at = around.length
    return outer.toReversed().every((compound) => {
      const end = Math.max(0, at - deepest)
      for (at -= 1; at >= end; at -= 1) if (compound.every((one) => around[at]!.names.has(one))) return true
      return false
    })
  }
  const ofPlace = ['*', ...names].flatMap((one) => sheet.rules.get(one)?.filter(holds) ?? [])
  return { names, look: Object.assign({}, ofKind, ...ofPlace.map(({ look }) => look), own) }
}
const [mostTags, longestKnown] = [2000, 500]
/** Elements that are looked at around another one. */
const deepest = 30
