import type { Figures } from './drawn-figures'
import type { LookedElement } from './read-page'
import type { Papers } from './white-on-white'

interface Found {
  controls: string
  found: readonly Element[]
  /** What stands before a field in its line, from the control before it on. */
  before: ReadonlyMap<Element, string>
  short(text: unknown, most: number): string
}

/** Runs in the page: what each control is called, and how it is set. */
export function openNames(
  { shownIn }: Figures,
  { isClear }: Papers,
  given: Found,
): (element: Element) => LookedElement {
  const { controls, found, before, short } = given
  /** What is added to a long text stands at its end. */
  const ends = (text: string) => (text.length > 500 ? `${text.slice(0, 250)} … ${text.slice(-247)}` : text)
  /** What can be chosen in a list, or is set on a slider, is no part of the label around it. */
  const nameIn = (label: Element) =>
    Array.from(label.querySelectorAll('select, output')).reduce(
      (text, list) => text.replace(shownIn(list), ''),
      shownIn(label),
    )
  const labelOf = (element: Element) => {
    const field = element as HTMLInputElement
    if (element.localName === 'input' && /^(?:submit|button|reset)$/.test(field.type)) return field.value || field.type
    const own = /^(?:input|textarea|select)$/.test(element.localName)
      ? Array.from(field.labels ?? [], nameIn).join(' ')
      : shownIn(element)
    const picture = (element.matches('[alt]') ? element : element.querySelector('img[alt]'))?.getAttribute('alt')
    const given = own?.trim() || spokenName(element) || element.getAttribute('title') || picture
    if (!given && element.closest('svg')) return element.textContent ?? ''
    return given || field.placeholder || nameBefore(element) || iconIn(element)
  }
  /** For those who can't see it. “Choose…” says nothing without the name beside it, which many a kit only points to. */
  const spokenName = (element: Element) => {
    const ids = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? []
    const root = element.getRootNode() as Document
    const parts = ids.map((id) => (id && root.getElementById(id)?.textContent) || '')
    return element.getAttribute('aria-label') || parts.join(' ').trim()
  }
  /** Many forms name their fields by plain text. What is longer is no name. */
  const nameBefore = (element: Element) => {
    const name = short(before.get(element), 200).replace(/\s*[:：*]+$/, '')
    return name.length <= 60 && /\p{L}/u.test(name) ? name : ''
  }
  /** A button without a word still has a picture with a name, for those who have made it. */
  const iconIn = (element: Element) => {
    const drawn = element.querySelector('svg title')?.textContent
    const parts = [element, ...Array.from(element.querySelectorAll('i, span, svg, use, img'))]
    const names = parts.map((part) =>
      [part.getAttribute('class'), part.getAttribute('href'), part.getAttribute('src'), part.id].join(' '),
    )
    const icon = /(?:^|[^a-z])(?:icon|fa|bi|mdi|ri|ti|lucide|glyphicon)s?[-_/#]+([a-z][a-z-]{2,30})/i.exec(
      names.join(' '),
    )
    return drawn || icon?.[1]?.replace(/[-_]+/g, ' ') || ''
  }
  const secrets = (globalThis as { vexoraSecrets?: Map<Element, string> }).vexoraSecrets
  // Whose letters nobody has followed may show a password.
  const isSecret = (field: HTMLInputElement) =>
    (field.getRootNode() as ShadowRoot).mode === 'closed' ||
    field.type === 'password' ||
    /(?:current|new)-password/.test(field.autocomplete) ||
    secrets?.has(field)
  /** "pack--selected" or "Pack_selected__x8f3", and no "on-sale", "current-price" or mere style for a mouse, as "active:pale". */
  const isState = (name: string) =>
    /^(?:is-)?on$|(?:^|[-_])(?<!(?:not?|non|un|in)[-_]|slide-)(?:active|selected|checked|chosen|current|picked)(?:$|_+(?=[a-z-]*\d)[a-z\d_-]+$)/.test(
      name.replace(/([a-z])(?=[A-Z])/g, '$1-').toLowerCase(),
    )
  const isSet = (one: Element | null): boolean =>
    one !== null &&
    (['aria-pressed', 'aria-selected'].some((name) => one.getAttribute(name) === 'true') ||
      (one.getAttribute('class') ?? '').split(/\s+/).some(isState))
  /** Of a few buttons beside one another the one that is set: many a shop shows that by its style alone. */
  const choiceOf = (element: Element) => {
    if (element.matches('a[href],option')) return ''
    const { own, all } = besideOf(element)
    const set =
      all.length > 1 && all.length <= 12 ? all.filter((one) => isSet(one) || isSet(one.firstElementChild)) : []
    return set.length !== 1 ? '' : set[0] === own ? 'checked' : 'unchecked'
  }
  /** With the boxes that hold nothing else. */
  const wholeOf = (element: Element): Element =>
    element.parentElement?.children.length === 1 ? wholeOf(element.parentElement) : element
  const besideOf = (element: Element) => {
    const own = wholeOf(element)
    const all = Array.from(own.parentElement?.children ?? []).filter((one) => one.localName === own.localName)
    return { own, all }
  }
  /** How much lies in a cart often stands in a box of its own, which touches its icon. */
  const countOf = (element: Element) => {
    if (!element.matches('a[href],button,[role=button]') || /\d/.test(element.textContent ?? '')) return ''
    const { left, right, top, bottom } = element.getBoundingClientRect()
    const isThere = (one: Element | null) => {
      if (!one || !/^\s*\d{1,3}\+?\s*$/.test(one.textContent ?? '') || one.matches(controls)) return false
      const box = one.getBoundingClientRect()
      const isNear = box.left < right + 8 && box.right > left - 8 && box.top < bottom && box.bottom > top
      return isNear && one.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    }
    const whole = wholeOf(element)
    return [whole.nextElementSibling, whole.previousElementSibling].find(isThere)?.textContent ?? ''
  }
  const colourOf = (element: Element | null): string => {
    const colour = element ? getComputedStyle(element).backgroundColor : 'rgb(255, 255, 255)'
    return isClear(colour) ? colourOf(element!.parentElement) : colour
  }
  const mereButtons = 'button,[role=button]'
  const pressed = new Set(found)
  /** Many a tab is plain text that can be pressed. A link leads on, and has nothing set. */
  const isButton = (element: Element) =>
    element.matches(mereButtons) ||
    (pressed.has(element) &&
      !element.matches('input,textarea,select,option,label,summary,a[href]:not([href^="#"],[href^="javascript:"])'))
  /**
   * Of a few, that is the one that is filled while the others have the colour behind them all, or has the thicker border, or a ring. What sends a form, or lies over the
   * page, is no choice.
   */
  const looksOf = (element: Element) => {
    const { own, all } = besideOf(element)
    if (all.length < 2 || all.length > 12 || !isButton(element) || choiceOf(element)) return ''
    // Each has to be the others' neighbour, too.
    const buttons = all.flatMap((each) => {
      const button = [each, ...Array.from(each.querySelectorAll('*'))].find(isButton)
      return button && besideOf(button).own === each ? button : []
    })
    const [one, other] = buttons
    const isAction = (each: Element) => each.matches('form [type=submit], form button:not([type])')
    if (!one || !other || buttons.length < all.length || buttons.some(isAction)) return ''
    // Of rows that can be pressed each second one is often filled.
    const isRow = one.getBoundingClientRect().bottom <= other.getBoundingClientRect().top
    if (isRow && !one.matches(mereButtons)) return ''
    for (let box = own.parentElement; box; box = box.parentElement)
      if (box.matches('body > header,nav,footer,dialog,[role=dialog]') || getComputedStyle(box).position === 'fixed')
        return ''
    const behind = colourOf(own.parentElement)
    // Of more than two, a frame may only praise one: whether it goes along with a press is known to `setAmong`.
    const border = (each: Element) => (all.length > 2 ? 0 : Number.parseFloat(getComputedStyle(each).borderBottomWidth))
    const ring = (each: Element) => Number(getComputedStyle(each).boxShadow !== 'none')
    const weights = buttons.map((each) => Number(colourOf(each) !== behind) * 100 + border(each) * 2 + ring(each))
    const most = Math.max(...weights)
    const isAlone = weights.filter((weight) => weight === Math.min(...weights)).length === all.length - 1
    if (!isAlone || most === Math.min(...weights)) return ''
    const isSet = weights[all.indexOf(own)] === most
    return all.length > 2 ? (isSet ? 'one' : '') : isSet ? 'set' : 'left'
  }
  const contentOf = (element: Element) => {
    const field = element as HTMLInputElement
    if (element.localName === 'select') return (element as HTMLSelectElement).selectedOptions[0]?.text
    const state = element.getAttribute('aria-checked')
    if (state) return state === 'true' ? 'checked' : 'unchecked'
    if (!/^(?:input|textarea)$/.test(element.localName)) return choiceOf(element)
    if (isSecret(field)) return ''
    // The browser puts a made-up folder before the name of a file.
    if (field.type === 'file') return field.value.replace(/^.*\\/, '')
    return /^(?:checkbox|radio)$/.test(field.type) ? (field.checked ? 'checked' : 'unchecked') : field.value
  }
  /** Many a box is hidden, and painted beside its label, which is pressed in its place. */
  const boxOf = (element: Element) => {
    const { control } = element as HTMLLabelElement
    return control?.matches('[type=checkbox],[type=radio]') ? control : element
  }
  const forms = Array.from(document.forms)
  const formOf = (element: Element) => {
    const place = forms.indexOf((element as HTMLInputElement).form ?? element.closest('form')!)
    return place < 0 ? '' : String(place + 1)
  }
  /** A drawn one has an object for its address. */
  const linkOf = (element: Element) => {
    const { href } = element as HTMLAnchorElement | SVGAElement
    if (!href || typeof href === 'string') return href || ''
    return Object.assign(document.createElement('a'), { href: href.baseVal }).href
  }
  return (element) => {
    const box = element.getBoundingClientRect()
    return {
      tag: element.localName,
      type: String((boxOf(element) as HTMLInputElement).type ?? ''),
      text: short(labelOf(element), 200),
      role: element.getAttribute('role') ?? '',
      ariaLabel: short(spokenName(element) || element.getAttribute('title'), 200),
      placeholder: short((element as HTMLInputElement).placeholder, 200),
      href: linkOf(element).slice(0, 2000),
      value: ends(short(contentOf(boxOf(element)), 100_000)),
      x: Math.round(box.x + box.width / 2),
      y: Math.round(box.y + box.height / 2),
      w: Math.round(box.width),
      h: Math.round(box.height),
      disabled: element.matches(':disabled,[aria-disabled=true]'),
      form: formOf(element),
      looks: looksOf(element),
      count: short(countOf(element), 10),
      fill: element.getAttribute('autocomplete') === 'one-time-code' ? 'code' : '',
    }
  }
}
