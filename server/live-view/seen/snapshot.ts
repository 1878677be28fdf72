import type { ElementHandle, Frame, Page } from 'playwright-core'
import { framedIn } from '#rules/pages/frames'
import { elementOf } from '#rules/pages/page-element'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { PageElement, PageSnapshot } from '#rules/wire/live-view-routes'
import { withOldPrices } from '../gate/said-lines'
import { inTime } from '../in-time'
import { bringKept, foundApart, toldApart } from './apart'
import { openRoots } from './closed-roots'
import type { Look, LookedElement } from './read-page'

const longestText = 200_000
const mostElements = 400
/** Many a page has a dozen films and maps before the part that says something. */
const mostFrames = 50
/** A page whose scripts run without an end doesn't answer. */
const patience = 8_000
/** Nor does a frame whose content was refused or is still on its way. */
const patienceWithFrames = 1_000

interface Found {
  frame: Frame
  /** Its place in the list of its frame. */
  place: number
  element: PageElement
}

/** The page as somebody would see it, frames included, and where its controls are to be found again. */
export async function takeSnapshot(
  page: Page,
  milliseconds = patience,
): Promise<{ snapshot: PageSnapshot; found: Found[] }> {
  await inTime(openRoots(page), Math.min(patienceWithFrames, milliseconds))
  const inFrame = async (frame: Frame) => {
    const box = await inTime(placeOf(frame), patienceWithFrames)
    const look = box && (await lookAt(frame, patienceWithFrames))
    return look ? [{ frame, look, x: box.x, y: box.y }] : []
  }
  const [main, ...inner] = await Promise.all([lookAt(page.mainFrame(), milliseconds), ...framesOf(page).map(inFrame)])
  const looks = [{ frame: page.mainFrame(), look: main, x: 0, y: 0 }, ...inner.flat()]
  const found = looks.flatMap(({ frame, look, x, y }, number) =>
    (look?.elements ?? []).map((element, place) => {
      const form = element.form && `${number}.${element.form}`
      return { frame, place, element: { i: 0, ...elementOf({ ...element, form }, x, y) } }
    }),
  )
  found.forEach(({ element }, i) => {
    element.i = i
  })
  const text = looks.flatMap(({ look }) => (look?.text ? [look.text] : [])).join('\n')
  const framed = framedIn(
    page.url(),
    inner.flat().map(({ frame, look }) => ({ url: frame.url(), text: look.text })),
  )
  const total = (pick: (look: Look) => number) => looks.reduce((sum, { look }) => sum + (look ? pick(look) : 0), 0)
  const wall = (name: keyof Look['walls']) => looks.some(({ look }) => look?.walls[name] === true)
  const { width: w, height: h } = page.viewportSize() ?? { width: 0, height: 0 }
  const totalElements = total((look) => look.total)
  const snapshot: PageSnapshot = {
    url: addressOf(page),
    title: main?.title ?? '',
    text: text.slice(0, longestText),
    ...(framed.length > 0 && { framed }),
    textTruncated: total((look) => look.chars) > longestText || text.length > longestText,
    textChars: total((look) => look.chars),
    headings: looks.flatMap(({ look }) => look?.headings ?? []),
    walls: { password: wall('password'), login: wall('login'), captcha: wall('captcha'), payment: wall('payment') },
    elements: found.slice(0, mostElements).map(({ element }) => element),
    totalElements,
    elementsTruncated: totalElements > mostElements,
    viewport: { w, h },
    degraded: main === null,
    ...(main && main.status >= 400 && { status: main.status }),
  }
  return { snapshot, found }
}

/** Where the page stands, or nothing while it shows none of the web. */
export function addressOf(page: Page): string {
  return /^https?:/i.test(page.url()) ? page.url() : ''
}

/**
 * The control that an earlier snapshot has named, wherever it is now: pages put new elements in place of old ones, and
 * a click on the wrong one may send or buy something.
 */
export async function findAgain(
  page: Page,
  i: number | string,
  known: PageElement | undefined,
  label: string,
): Promise<ElementHandle<HTMLElement> | null> {
  const { found } = await takeSnapshot(page)
  // The page may have been read anew since the one who asks has seen it.
  if (known && label && !known.text.startsWith(label.slice(0, 200))) known = undefined
  const text = label || known?.text || (typeof i === 'string' ? i : '')
  const isSame = ({ element }: Found) =>
    (!known || element.tag === known.tag) && (text ? element.text.startsWith(text.slice(0, 200)) : !element.text)
  const alike = found.filter(isSame)
  const distance = ({ element }: Found) =>
    Number(element.i !== i) + (known ? Math.hypot(element.x - known.x, element.y - known.y) : 0)
  const [best] = alike.sort((a, b) => distance(a) - distance(b))
  if (!best) return null
  return foundApart(best.frame, 'look', { chars: 0, elements: 0, only: best.place })
}

/** Something that is no control, by the words that stand on it. */
export async function findByWords(page: Page, words: string): Promise<ElementHandle<HTMLElement> | null> {
  for (const frame of [page.mainFrame(), ...framesOf(page)]) {
    const found = await inTime(foundApart(frame, 'findWords', words), patienceWithFrames)
    if (found) return found
  }
  return null
}

function framesOf(page: Page): Frame[] {
  return page
    .frames()
    .filter((frame) => frame !== page.mainFrame() && !frame.isDetached())
    .slice(0, mostFrames)
}

async function placeOf(frame: Frame) {
  const box = await (await frame.frameElement()).boundingBox()
  // One line of small letters fits into little, and none into what only counts visits.
  return box && box.width > 5 && box.height > 5 ? box : null
}

async function lookAt(frame: Frame, milliseconds: number): Promise<Look | null> {
  const order = { chars: longestText, elements: mostElements }
  const answer = await inTime(
    bringKept(frame, milliseconds / 4).then(() => toldApart(frame, 'look', order)),
    milliseconds,
  )
  return answer ? readLook(answer) : null
}

/** As somebody would read it there. Null where it doesn't answer. */
export const textIn = async (frame: Frame, milliseconds: number): Promise<string | null> =>
  (await lookAt(frame, milliseconds))?.text ?? null

function readLook(answer: unknown): Look {
  const { title, text, chars, headings, walls, elements, total, status } = recordOf(answer)
  const wall = recordOf(walls)
  return {
    title: textOf(title).slice(0, 500),
    text: withOldPrices(textOf(text)).slice(0, longestText),
    chars: Number(chars) || 0,
    headings: listOf(headings).map((heading) => textOf(heading).slice(0, 200)),
    walls: {
      password: wall.password === true,
      login: wall.login === true,
      captcha: wall.captcha === true,
      payment: wall.payment === true,
    },
    elements: listOf(elements).slice(0, mostElements).map(readElement),
    total: Number(total) || 0,
    status: Number(status) || 0,
  }
}

function readElement(value: unknown): LookedElement {
  const given = recordOf(value)
  const text = (name: keyof LookedElement) => textOf(given[name]).slice(0, 2000)
  const number = (name: keyof LookedElement) => Number(given[name]) || 0
  return {
    tag: text('tag'),
    type: text('type'),
    text: text('text'),
    role: text('role'),
    ariaLabel: text('ariaLabel'),
    placeholder: text('placeholder'),
    href: text('href'),
    value: text('value'),
    x: number('x'),
    y: number('y'),
    w: number('w'),
    h: number('h'),
    disabled: given.disabled === true,
    form: text('form'),
    looks: text('looks'),
    count: text('count'),
    fill: text('fill'),
  }
}
