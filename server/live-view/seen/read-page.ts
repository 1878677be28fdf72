import { openNames } from './control-names'
import { controls, openFigures } from './drawn-figures'
import { readText } from './page-text'
import { openPapers } from './white-on-white'

/** What a page says of itself. It comes from the page, so whoever reads it checks it first. */
export interface Look {
  title: string
  text: string
  chars: number
  headings: string[]
  walls: { password: boolean; login: boolean; captcha: boolean; payment: boolean }
  elements: LookedElement[]
  total: number
  /** What the site has answered: 404 for a page that it doesn't have. */
  status: number
}

export interface LookedElement {
  tag: string
  type: string
  text: string
  role: string
  ariaLabel: string
  placeholder: string
  href: string
  value: string
  x: number
  y: number
  w: number
  h: number
  disabled: boolean
  /** Which one of the page it is sent with. */
  form: string
  /** Of two things to choose from, "set" or "left": by its looks, as nothing else tells it. */
  looks: string
  /** A number that lies beside it or over its corner. */
  count: string
  /** "code" for one that the site has sent. */
  fill: string
}

export interface Order {
  chars: number
  elements: number
  /** Gives the element with this place in the list instead. */
  only?: number
}

export const lookParts = { controls, openFigures, openPapers, readText, openNames }

/**
 * Runs inside the page, so it knows nothing but its order and its parts. It gives what somebody who looks at the page could see: text that is there for
 * programs alone is often meant to mislead them.
 */
export function look(order: Order, parts: typeof lookParts = lookParts): Look | Element | null {
  const { controls } = parts
  const short = (text: unknown, most: number) =>
    String(text ?? '')
      .replace(/\s+/g, ' ')
      .trim()
      .slice(0, most)
  const [figures, papers] = [parts.openFigures(controls), parts.openPapers()]
  const { lines, headings, found, before, withSums } = parts.readText(controls, figures, papers, short)
  if (order.only !== undefined) return found[order.only] ?? null
  const elements = found
    .slice(0, order.elements)
    .map(parts.openNames(figures, papers, { controls, found, before, short }))
  const text = withSums(lines.join('\n'))
  const has = (selector: string) => found.some((element) => element.matches(selector))
  const isAsking = /\b(?:verify|confirm) (?:that )?you(?:'re| are) (?:a )?human|are you a robot|unusual traffic/i.test(
    text,
  )
  const challenge = 'iframe[src*="hcaptcha.com"],iframe[src*="/recaptcha/"],iframe[src*="challenges.cloudflare.com"]'
  const isChallenge = (frame: Element) => frame.getBoundingClientRect().height > 60
  const password = has('input[type=password]')
  const signs = `${document.title} ${headings.join(' ')} ${location.pathname}`
  return {
    title: document.title,
    text: text.slice(0, order.chars),
    chars: text.length,
    headings,
    walls: {
      password,
      login: password || (has('[autocomplete~=username],input[type=email]') && /\b(?:sign|log)[ -]?in\b/i.test(signs)),
      captcha: (isAsking && text.length < 3000) || [...document.querySelectorAll(challenge)].some(isChallenge),
      payment: has('[autocomplete^=cc-],[name*=cardnumber i],[name*=card_number i],[name=cvc i],[name=cvv i]'),
    },
    elements,
    total: found.length,
    status:
      (performance.getEntriesByType('navigation')[0] as PerformanceNavigationTiming | undefined)?.responseStatus ?? 0,
  }
}
/** Runs in each page before its own scripts. Some keep a part of theirs to themselves, which everybody sees all the same. */
export function keepRoots(): void {
  const { attachShadow } = Element.prototype
  const roots = new WeakMap<Element, ShadowRoot>()
  const news: WeakRef<Node>[] = []
  Object.assign(globalThis, { vexoraRoots: roots, vexoraNews: news })
  Element.prototype.attachShadow = function (how) {
    const root = attachShadow.call(this, how)
    roots.set(this, root)
    if (root.mode === 'closed') news.push(new WeakRef(root))
    return root
  }
}
