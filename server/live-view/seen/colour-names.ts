/** Of the hues, in degrees, those that somebody may call so: for some a red ends where for others an orange has begun. */
const hues: readonly (readonly [from: number, to: number, name: string])[] = [
  [0, 18, 'pink'],
  [8, 39, 'red'],
  [33, 86, 'orange'],
  [66, 126, 'yellow'],
  [114, 190, 'green'],
  [160, 230, 'turquoise'],
  [205, 288, 'blue'],
  [272, 332, 'purple'],
  [318, 361, 'pink'],
]

/** What somebody calls a colour, however its style writes it. Empty for one that lets through what lies behind. */
export function nameOfColour(colour: string): string {
  const tint = isClear(colour) ? null : tintOf(colour)
  if (!tint) return ''
  const [light, strength, hue] = tint
  if (strength < (light > 0.85 ? 0.018 : 0.05)) return light > 0.93 ? 'white' : light < 0.35 ? 'black' : 'grey'
  const names = hues.flatMap(([from, to, name]) => (hue >= from && hue < to ? name : []))
  if (names.includes('orange') && light < 0.6) names.splice(names.indexOf('orange'), Number(light < 0.5), 'brown')
  const name = names.join(' or ')
  return light > 0.87 && strength < 0.1 ? `pale ${name}` : name
}

/**
 * What the colours of one page are called there. No two that differ plainly have the same name: who reads “red ones are free” must not take one
 * for the other.
 */
export function namesAmong(colours: Iterable<string>): (colour: string) => string {
  const groups = new Map<string, { tint: Tint; all: string[] }[]>()
  for (const colour of new Set(colours)) {
    const [name, tint] = [nameOfColour(colour), tintOf(colour)]
    if (!name || !tint) continue
    const alike = groups.get(name) ?? []
    const same = alike.find((one) => distance(one.tint, tint) < plainly)
    if (same) same.all.push(colour)
    else groups.set(name, [...alike, { tint, all: [colour] }])
  }
  const names = new Map<string, string>()
  for (const [name, alike] of groups) {
    const sorted = alike.toSorted(({ tint: [one] }, { tint: [other] }) => other - one)
    const isByLight = sorted.length === 2 && sorted[0]!.tint[0] - sorted[1]!.tint[0] > 0.1
    for (const [place, { all }] of sorted.entries()) {
      const own = isByLight ? `${place === 0 ? 'light' : 'dark'} ${name}` : `${name} no. ${place + 1}`
      for (const colour of all) names.set(colour, sorted.length > 1 ? own : name)
    }
  }
  return (colour) => names.get(colour) ?? ''
}
/** A control that is a little darker while the mouse is there has the same colour. */
const plainly = 0.12

export const isClear = (colour: string): boolean =>
  /^(?:transparent)?$|^rgba.*, 0(?:\.0\d*)?\)$|\/ 0(?:\.0\d*)?\)$/.test(colour)

/** Letters in that colour can hardly be read on the other one. */
export function isLost(ink: string, ground: string): boolean {
  const [own, behind] = [tintOf(ink), tintOf(ground)]
  if (!own || !behind) return false
  const share = Number(/^rgba.*, (0?\.\d+)\)$|\/ (0?\.\d+)\)$/.exec(ink)?.slice(1).find(Boolean) ?? 1)
  const light = behind[0] ** 3
  const seen = own[0] ** 3 * share + light * (1 - share)
  const contrast = (Math.max(seen, light) + 0.05) / (Math.min(seen, light) + 0.05)
  return contrast < 1.25 && distance([0, own[1], own[2]], [0, behind[1], behind[2]]) * share < 0.12
}
const distance = ([light, ...one]: Tint, [other, ...next]: Tint): number => {
  const [a, b] = [one, next].map(([strength, hue]) => [
    strength * Math.cos((hue * Math.PI) / 180),
    strength * Math.sin((hue * Math.PI) / 180),
  ]) as [[number, number], [number, number]]
  return Math.hypot(light - other, a[0] - b[0], a[1] - b[1])
}

/** What a colour becomes by a filter, such as one that turns a page to dark. Empty where only the browser can reckon that. */
export function filtered(colour: string, filter: string): string {
  const steps = Array.from(filter.matchAll(/([a-z-]+)\(([\d.-]+)/g), ([, how = '', by]) => [how, Number(by)] as const)
  if (!colour || isClear(colour) || !steps.some(([how]) => how in filters)) return colour
  const [, way = '', given = ''] = /^(rgba?|color)\((?:srgb )?([^)]+)\)$/.exec(colour) ?? []
  const parts = given.split(/[\s,/]+/).map((part) => Number(part) / (way === 'color' ? 1 : 255))
  if (parts.length < 3 || parts.some(Number.isNaN)) return ''
  const seen = steps.reduce<Light>(
    (light, [how, by]) => {
      const [r, g, b] = filters[how]?.(light, by) ?? light
      return each([r, g, b], (part) => Math.min(1, Math.max(0, part)))
    },
    [parts[0]!, parts[1]!, parts[2]!],
  )
  return `rgb(${seen.map((part) => Math.round(part * 255)).join(', ')})`
}

type Light = readonly [red: number, green: number, blue: number]
const each = ([red, green, blue]: Light, change: (part: number, at: number) => number): Light => [
  change(red, 0),
  change(green, 1),
  change(blue, 2),
]
const greyOf = ([red, green, blue]: Light) => 0.213 * red + 0.715 * green + 0.072 * blue
const washed = (light: Light, strength: number) => {
  const grey = greyOf(light)
  return each(light, (part) => grey + (part - grey) * strength)
}
/** As the browser reckons them. */
const filters: Record<string, (light: Light, by: number) => Light> = {
  brightness: (light, by) => each(light, (part) => part * by),
  contrast: (light, by) => each(light, (part) => (part - 0.5) * by + 0.5),
  grayscale: (light, by) => washed(light, 1 - by),
  invert: (light, by) => each(light, (part) => part * (1 - 2 * by) + by),
  saturate: washed,
  sepia(light, by) {
    const [red, green, blue] = light
    const brown = [
      0.393 * red + 0.769 * green + 0.189 * blue,
      0.349 * red + 0.686 * green + 0.168 * blue,
      0.272 * red + 0.534 * green + 0.131 * blue,
    ] as const
    return each(light, (part, at) => part * (1 - by) + brown[at]! * by)
  },
  'hue-rotate'(light, by) {
    const [red, green, blue] = light
    const turn = (by * Math.PI) / 180
    const [r, g, b] = washed(light, Math.cos(turn))
    const aside = Math.sin(turn)
    return [
      r + aside * (-0.213 * red - 0.715 * green + 0.928 * blue),
      g + aside * (0.143 * red + 0.14 * green - 0.283 * blue),
      b + aside * (-0.787 * red + 0.715 * green + 0.072 * blue),
    ]
  },
}

type Tint = readonly [light: number, strength: number, hue: number]

/** How light it is, how strong and of which hue, as people see it. */
function tintOf(colour: string): Tint | null {
  const [, way = '', given = ''] = /^([a-z]+)\((?:[a-z][a-z\d-]+ )?(.+)\)$/.exec(colour) ?? []
  const [a = 0, b = 0, c = 0] = given.split(/[\s,/]+/).map((part) => Number.parseFloat(part) || 0)
  if (way === 'oklch') return [a, b, c]
  if (way === 'lch') return [a / 100, b / 350, c]
  if (way === 'oklab') return [a, ...turnOf(b, c)]
  if (way === 'lab') return [a / 100, ...turnOf(b / 350, c / 350)]
  if (!/^(?:rgba?|color)$/.test(way)) return null
  const [red, green, blue] = [a, b, c]
    .map((part) => (way === 'color' ? part : part / 255))
    .map((part) => (part > 0.04 ? ((part + 0.055) / 1.055) ** 2.4 : part / 12.92)) as [number, number, number]
  const long = Math.cbrt(0.4122 * red + 0.5363 * green + 0.0514 * blue)
  const middle = Math.cbrt(0.2119 * red + 0.6807 * green + 0.1074 * blue)
  const short = Math.cbrt(0.0883 * red + 0.2817 * green + 0.63 * blue)
  return [
    0.2105 * long + 0.7936 * middle - 0.0041 * short,
    ...turnOf(1.978 * long - 2.4286 * middle + 0.4506 * short, 0.0259 * long + 0.7828 * middle - 0.8087 * short),
  ]
}
const turnOf = (a: number, b: number) => [Math.hypot(a, b), ((Math.atan2(b, a) * 180) / Math.PI + 360) % 360] as const
