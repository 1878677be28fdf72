import type { Box } from './boxes'
import { isClear } from './colour-names'

export const styles = [
  ...['display', 'visibility', 'opacity', 'position', 'float', 'overflow-x', 'clip', 'clip-path', 'mask-image'],
  ...['-webkit-text-fill-color', '-webkit-background-clip', 'background-color', 'background-image', 'color-scheme'],
  ...['background-position-x', 'background-position-y', '-webkit-mask-position-x', '-webkit-mask-position-y'],
  ...['text-decoration-line', 'text-decoration-color', 'text-decoration-thickness', 'text-underline-offset'],
  ...['white-space-collapse', 'unicode-bidi', 'direction', 'writing-mode', 'transition-duration', 'animation-name'],
  ...[
    '-webkit-text-security',
    '-webkit-text-stroke-width',
    'text-shadow',
    'box-shadow',
    'filter',
    'backdrop-filter',
    'mix-blend-mode',
  ],
  ...['border-top-width', 'border-top-style', 'border-top-color', 'border-left-width', 'border-bottom-width'],
  ...['border-bottom-color', 'border-left-color', 'border-top-left-radius', 'font-weight', 'font-style'],
  ...['transform', 'rotate', 'transform-style', 'backface-visibility', 'column-count', 'column-width', 'cursor'],
]

/** Of these fields nobody reads the value. */
export const unreadFields = /^(?:password|hidden|checkbox|radio|file|range|color|image)$/i

/** What those styles mean for whoever reads there. Most elements of a page look like many others. */
export interface Look {
  isInline: boolean
  isBox: boolean
  isCell: boolean
  isElsewhere: boolean
  isFixed: boolean
  /** It stays in view while all else is read on. */
  isStaying: boolean
  isPositioned: boolean
  /** It may lie elsewhere than in its line. */
  isMoved: boolean
  /** It has no part in the line through all that is around it. */
  isApart: boolean
  isClipping: boolean
  mayHideInside: boolean
  isMoving: boolean
  isFading: boolean
  isHidden: boolean
  opacity: number
  hasImage: boolean
  /** Its address, or that of the one whose outline is filled. */
  picture: string
  /** Nobody can read what lies behind it. */
  isFrosted: boolean
  colour: string
  /** What it is filled with, be it by a picture that is all colour. */
  fill: string
  /** All that lies in it may have another colour by that. */
  filter: string
  /** It only colours what lies behind it. */
  isTint: boolean
  isStruck: boolean
  /** Somebody may see something else there, such as a line through it. */
  isDoubtful: boolean
  isWritten: boolean
  bidi: string
  direction: string
  /** Its parts stand upright, and the first one is at the right. */
  isFromRight: boolean
  /** What has no more room in one column goes on at the top of the next one. */
  isInColumns: boolean
  /** Empty for one that is no plain colour. */
  ink: string
  /** What is drawn may lie elsewhere than its letters, or have another colour. */
  isAltered: boolean
  isDark: boolean
  /** Its own lines, as a frame or between two parts. */
  edges: { isAbove: boolean; isBelow: boolean; isBeside: boolean }
  /** The colour of its frame, and how wide that is. A dot may be nothing else. */
  frame: string
  frameWidth: number
  /** The colour of a bar at its left side. */
  bar: string
  /** What tells one control from another: "bold", "round". */
  signs: readonly string[]
  /** It is turned over, and its back can't be seen. */
  isTurned: boolean
  hidesBack: boolean
  keepsDepth: boolean
  /** The mouse turns into a hand there: many a page makes a control of what is none. */
  isPressed: boolean
  /** Its lines rise to the right where that is below none, and fall where it is above. */
  slope: number
}

/** Given the values of `styles`, in their order. */
export function lookOf(values: readonly string[]): Look {
  const style = (name: string) => values[styles.indexOf(name)] ?? ''
  const display = style('display')
  const isInline = /^(?:inline|contents|ruby|table-cell)/.test(display)
  const position = style('position')
  const isElsewhere = /absolute|fixed/.test(position)
  const isMoving = !/^(?:none)?$/.test(style('animation-name'))
  const decoration = style('text-decoration-line')
  const isLine = !isClear(style('text-decoration-color')) && style('text-decoration-thickness') !== '0px'
  const isCut =
    [style('clip-path'), style('mask-image')].some((one) => one !== 'none' && one !== '') ||
    (isElsewhere && style('clip').startsWith('rect'))
  const image = style('background-image')
  const isFilled = style('-webkit-background-clip') === 'text'
  const isStruck = decoration.includes('line-through') && isLine
  // Many a page has all its signs in one picture, of which each place shows another.
  const pictureIn = (given: string, kind: string) =>
    given.startsWith('url(') ? `${given} ${style(`${kind}-position-x`)} ${style(`${kind}-position-y`)}` : ''
  const widthOf = (side: string) => Number.parseFloat(style(`border-${side}-width`)) || 0
  const isWide = (side: string) => widthOf(side) > 0
  const isAbove = isWide('top') && !isClear(style('border-top-color'))
  const isBelow = isWide('bottom') && !isClear(style('border-bottom-color'))
  const isBeside = isWide('left')
  const isFramed = isAbove && isBelow && isBeside
  const isTint = !/^(?:normal)?$/.test(style('mix-blend-mode'))
  const signs: [isSo: boolean, name: string][] = [
    [Number(style('font-weight')) >= 600, 'bold'],
    [/italic|oblique/.test(style('font-style')), 'slanted'],
    [decoration.includes('underline') || (isBelow && !isAbove && !isBeside), 'underlined'],
    [isFramed, 'framed'],
    [Number(style('opacity') || 1) < 0.7, 'pale'],
    [image.includes('repeating-'), 'striped'],
    [isFramed && /dashed|dotted/.test(style('border-top-style')), 'dashed or dotted'],
    [/^(?:[5-9]\d%|100%|[2-9]\d(?:\.\d+)?px|\d{3,}.*)/.test(style('border-top-left-radius')), 'round'],
  ]
  return {
    ...{ isInline, isElsewhere, isMoving, isFixed: position === 'fixed', isPositioned: position !== 'static' },
    isMoved: !/^(?:static)?$/.test(position) || !/^(?:none)?$/.test(style('transform')),
    isStaying: /fixed|sticky/.test(position),
    isBox: isInline && !/^(?:inline|contents|ruby.*)$/.test(display),
    isCell: display === 'table-cell',
    isApart: isElsewhere || /^inline-/.test(display) || style('float') !== 'none',
    isClipping: /hidden|clip/.test(style('overflow-x')),
    mayHideInside: /hidden|auto|scroll/.test(style('overflow-x')),
    isFading: isMoving || /[1-9]/.test(style('transition-duration')),
    isHidden: /hidden|collapse/.test(style('visibility')),
    opacity: Number(style('opacity') || 1),
    hasImage: image.includes('('),
    picture: pictureIn(style('mask-image'), '-webkit-mask') || pictureIn(image, 'background'),
    fill: insideOf(style('box-shadow')) ?? coloursIn(image).find((one) => !isClear(one)) ?? style('background-color'),
    filter: style('filter').replace('none', ''),
    isTint,
    isFrosted: blurs(style('backdrop-filter')),
    colour: style('background-color'),
    isStruck,
    isDoubtful:
      isCut ||
      blurs(style('filter')) ||
      display === 'ruby-text' ||
      (display === 'inline' && image.includes('gradient') && !isFilled) ||
      (decoration.includes('underline') && Number.parseFloat(style('text-underline-offset')) < -2),
    isWritten: /preserve|break/.test(style('white-space-collapse')),
    ...{ bidi: style('unicode-bidi'), direction: style('direction') },
    isFromRight: /^(?:vertical|sideways)-rl$/.test(style('writing-mode')),
    isInColumns: [style('column-count'), style('column-width')].some((one) => /\d/.test(one)),
    ink: isFilled ? '' : style('-webkit-text-security') === 'none' ? style('-webkit-text-fill-color') : 'transparent',
    isAltered:
      [style('text-shadow'), style('filter')].some((one) => one !== 'none' && one !== '') ||
      Number.parseFloat(style('-webkit-text-stroke-width')) > 0 ||
      isTint,
    isDark: style('color-scheme').includes('dark'),
    edges: { isAbove, isBelow, isBeside },
    frame: isFramed ? style('border-top-color') : '',
    frameWidth: widthOf('top'),
    bar: widthOf('left') >= 3 && widthOf('top') < widthOf('left') / 2 ? style('border-left-color') : '',
    signs: signs.flatMap(([isSo, name]) => (isSo ? [name] : [])),
    // The third number of the third row.
    isTurned: Number(/^matrix3d\((?:[^,]+, ){10}([^,]+)/.exec(style('transform'))?.[1] ?? 1) < 0,
    hidesBack: style('backface-visibility') === 'hidden',
    keepsDepth: style('transform-style') === 'preserve-3d',
    isPressed: style('cursor') === 'pointer',
    slope: slopeOf(style('transform'), style('rotate')),
  }
}

/** None for what stands upright. */
function slopeOf(transform: string, rotate: string): number {
  const [, along = 1, down = 0] = /^matrix\(([^,]+), ([^,]+)/.exec(transform) ?? []
  const angle = (Math.atan2(Number(down), Number(along)) * 180) / Math.PI + (Number.parseFloat(rotate) || 0)
  const steepness = Math.abs(angle) % 90
  return steepness > 10 && steepness < 80 ? Math.sign(angle) : 0
}

/** A shadow that falls inwards may fill all of a button. */
const insideOf = (shadow: string): string | undefined =>
  shadow
    .match(/[a-z]+\([^()]*\)[^()]*inset/g)
    ?.find((one) => /(?:\s|-)(?:[2-9]\d|\d{3,})(?:\.\d+)?px/.test(one.replace(/^.*\)/, '')))
    ?.replace(/\).*/, ')')

const coloursIn = (image: string): string[] => image.match(/\b(?:rgba?|color|ok(?:lch|lab)|lch|lab)\([^()]*\)/g) ?? []

/** Letters can't be read through it, or are as light as all around them. */
const blurs = (filter: string): boolean =>
  filter.includes('url(') ||
  [...filter.matchAll(/([a-z-]+)\(([\d.]+)/g)].some(([, how = '', by]) =>
    how === 'blur'
      ? Number(by) >= 2
      : /^(?:opacity|contrast|brightness)$/.test(how) && !(Number(by) > 0.2 && Number(by) < 5),
  )

/** What can be done with an element, and how it stands. */
export interface Role {
  isControl: boolean
  /** "☑" where it is on, "☐" where it is off. */
  state: string
  /** Its markup says so, and perhaps nobody sees that. */
  isSaid?: boolean
  /** It is where something is done just now. */
  isHere?: boolean
  /** Its knob is drawn by the page itself. */
  isSlider?: boolean
}

const pressed = /^(?:button|link|checkbox|radio|switch|tab|menuitem|menuitemcheckbox|menuitemradio|treeitem|option)$/

/** `isOn` is what the browser itself knows of a box, or of the one that a label belongs to. */
export function roleOf(name: string, given: (attribute: string) => string | undefined, isOn?: boolean): Role {
  const isControl =
    /^(?:button|summary|select|textarea|input|option)$/.test(name) ||
    (name === 'a' && given('href') !== undefined) ||
    pressed.test(given('role') ?? '') ||
    given('onclick') !== undefined ||
    Number(given('tabindex') ?? -1) >= 0
  const said = [given('aria-checked'), given('aria-pressed')].find(Boolean)
  const isChosen = given('aria-selected') === 'true' || !/^(?:false)?$/.test(given('aria-current') ?? '')
  const isSwitched = isOn ?? (said ? said !== 'false' : isChosen || undefined)
  const isSaid = isOn === undefined && (said !== undefined || given('aria-selected') !== undefined)
  const isSlider = given('role') === 'slider'
  return { isControl, isSaid, isSlider, state: isSwitched === undefined ? '' : isSwitched ? '☑' : '☐' }
}

/** What tells one picture from another, and of a drawing each of its parts. */
export const pictureOf = (name: string, given: (attribute: string) => string | undefined): string | undefined =>
  /^(?:img|image|use|path|polygon)$/.test(name)
    ? ['src', 'd', 'points', 'href', 'xlink:href'].map(given).find(Boolean)
    : undefined

/** How far a bar is filled. */
export const shareOf = (value = '', all = '1'): string => (value ? `${value} of ${all}` : '')

/** How far along a slider its knob stands, from 0 to 1. Undefined for any other field. */
export function slidIn(value: string, given: (attribute: string) => string | undefined): number | undefined {
  if (!/^range$/i.test(given('type') ?? '')) return undefined
  const [least, most] = [Number(given('min') ?? 0), Number(given('max') ?? 100)]
  return most > least ? (Number(value) - least) / (most - least) : undefined
}

/** An element where something is done, as it can be found again in what the browser has drawn. */
export interface Place {
  name: string
  box: Box
}

/** Runs in the page. */
export function placeOf(control: Element): Place {
  const { x, y, width, height } = control.getBoundingClientRect()
  return { name: control.localName, box: [x + scrollX, y + scrollY, width, height] }
}
