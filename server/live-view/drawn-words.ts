/** Runs in each page before its own scripts, and keeps what is only drawn: for whoever sees it, it is a text like any other. */
export function keepDrawn(): void {
  const most = 2000
  /** The latest last. What is drawn anew all the time, such as a clock, takes the place of what stood there. */
  const lines = new Set<string>()
  const places = new Map<string, string>()
  Object.assign(globalThis, { vexoraDrawn: lines })
  let latest = { text: '', x: 0, y: 0 }
  const settle = () => {
    const place = `${latest.x} ${latest.y} ${latest.text.replace(/\p{Nd}+/gu, '0')}`
    const before = places.get(place)
    if (before !== undefined && before !== latest.text) lines.delete(before)
    places.set(place, latest.text)
  }
  const note = (text: unknown, x: number, y: number) => {
    const words = String(text).slice(0, 500)
    // Some draw each letter or each word by itself.
    const isNext = y === latest.y && x !== latest.x && latest.text !== '' && latest.text.length < most
    if (isNext && words.length > 2 && latest.text.includes(words)) return
    if (isNext) lines.delete(latest.text)
    else settle()
    const blank = words.trim().length > 1 ? ' ' : ''
    latest = isNext ? { ...latest, text: `${latest.text}${blank}${words}` } : { text: words, x, y }
    lines.delete(latest.text)
    lines.add(latest.text)
    for (const all of [lines, places]) if (all.size > most) all.delete(all.keys().next().value!)
  }
  for (const kind of ['CanvasRenderingContext2D', 'OffscreenCanvasRenderingContext2D']) {
    const drawing = (globalThis as unknown as Record<string, { prototype: CanvasRenderingContext2D } | undefined>)[kind]
    if (!drawing) continue
    for (const how of ['fillText', 'strokeText'] as const) {
      const draw = drawing.prototype[how]
      drawing.prototype[how] = function (this: CanvasRenderingContext2D, text, x, y, ...more) {
        note(text, x, y)
        return draw.call(this, text, x, y, ...more)
      }
    }
  }
}

/**
 * Runs in each page before its own scripts, and keeps what it has shown: a visitor remembers the banner that has made room for the next one,
 * and a line that an endless list has taken away again. It gives what reads the whole page, for where nobody has listened so far.
 */
export function keepShown(): () => void {
  const most = { lines: 500, letters: 500, parts: 100, wait: 250, unread: 60_000 }
  const page = globalThis as { vexoraIsShut?: boolean }
  /** By their words, whatever numbers are in them. The latest last. */
  const lines = new Map<string, string>()
  Object.assign(globalThis, { vexoraShown: lines })
  const changed = new Set<Element>()
  const isSeen = { opacityProperty: true, visibilityProperty: true }
  let isWaiting = false
  const keep = (line: string) => {
    const text = line.replace(/\s+/g, ' ').trim().slice(0, most.letters)
    if (!/\p{L}\P{L}+\p{L}|\p{Lo}{4}/u.test(text)) return
    const form = text.replace(/\p{Nd}+/gu, '0')
    lines.delete(form)
    lines.set(form, text)
  }
  const read = () => {
    isWaiting = false
    // It stands above the page, and some change it to be seen.
    keep(document.title)
    const parts = changed.size > most.parts ? [document.body] : [...changed]
    changed.clear()
    for (const part of parts as HTMLElement[]) {
      if (!part?.isConnected || part.checkVisibility?.(isSeen) === false) continue
      // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
      for (const line of (part.innerText ?? '').split('\n')) keep(line)
    }
    while (lines.size > most.lines) lines.delete(lines.keys().next().value!)
  }
  const note = (changes: MutationRecord[]) => {
    // Nobody may have begun to read it yet.
    if (!page.vexoraIsShut && performance.now() > most.unread) return
    for (const { target } of changes) {
      const element = target instanceof Element ? target : target.parentElement
      if (element) changed.add(element)
    }
    if (!isWaiting) setTimeout(read, most.wait)
    isWaiting = true
  }
  const states = ['class', 'style', 'hidden', 'open']
  const what = { subtree: true, childList: true, characterData: true, attributes: true, attributeFilter: states }
  new MutationObserver(note).observe(document, what)
  return () => {
    if (document.body) changed.add(document.body)
    read()
  }
}

/** Runs in the page: all that somebody sees there, also what stands in a part that keeps to itself. */
export function wordsSeen(): string {
  const { vexoraRoots: roots } = globalThis as { vexoraRoots?: WeakMap<Element, ShadowRoot> }
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
  const textOf = (element: Element) => (element as HTMLElement).innerText ?? ''
  const inRoots = (outer: ParentNode): string[] =>
    Array.from(outer.querySelectorAll('*')).flatMap((element) => {
      const root = element.shadowRoot ?? roots?.get(element)
      const shown = Array.from(root?.children ?? []).filter((one) => one.checkVisibility())
      return root ? [...shown.map(textOf), ...inRoots(root)] : []
    })
  const { body } = document
  return (body ? [textOf(body), ...inRoots(body)] : []).join('\n').slice(0, 200_000)
}

/**
 * Runs in the page: what somebody reads anywhere in it without its being a text of the page by now. It is drawn, a style writes it, a list is set
 * to it or has it above some of its entries, a field suggests it or has it without letting anybody write there, or it has stood there until
 * something else came, and comes back.
 */
export function wordsPainted(): string {
  const isSaying = /\p{L}\P{L}+\p{L}|\p{Lo}{4}/u
  const all = (what: string, most: number) =>
    Array.from(document.querySelectorAll<HTMLElement>(what))
      .slice(0, most)
      .filter((element) => element.checkVisibility())
  const isAway = (element: Element) => {
    const { display, visibility, opacity, fontSize } = getComputedStyle(element)
    const { width, height, right, bottom } = element.getBoundingClientRect()
    const isHidden = visibility !== 'visible' && element.parentElement?.checkVisibility({ visibilityProperty: true })
    const isOut = width <= 1 || height <= 1 || right + scrollX <= 0 || bottom + scrollY <= 0
    return isHidden || isOut || display === 'none' || Number(opacity) < 0.05 || fontSize === '0px'
  }
  const written = all('body, body *', 5000).flatMap((element) =>
    ['::before', '::after'].map((part) => {
      const { content } = getComputedStyle(element, part)
      // Numbers that it counts, and pictures, may stand before the words.
      const words = content.includes('"') ? content.replace(/url\("[^"]*"\)/g, '').match(/"(?:[^"\\]|\\.)*"/g) : null
      return words?.map((one) => one.slice(1, -1)).join(' ') ?? ''
    }),
  )
  const boxes = all('body *', 5000)
  // Many a text fades in only as one reads on.
  const fading = boxes.filter((element) => {
    const { opacity, transitionDuration, animationName } = getComputedStyle(element)
    return Number(opacity) < 0.05 && (/[1-9]/.test(transitionDuration) || animationName !== 'none')
  })
  // A banner may turn by its style alone, whatever that changes.
  const turning = document.getAnimations().flatMap(({ effect }) => {
    const element = effect instanceof KeyframeEffect && !effect.pseudoElement ? effect.target : null
    return element && !fading.includes(element as HTMLElement) && isAway(element) ? [element.textContent ?? ''] : []
  })
  // Single words beside one another, in whatever order they stand in the markup.
  const rows = boxes.filter((box) => {
    const { children } = box
    if (children.length < 3 || children.length > 40 || box.querySelector('a, button, input, [role]')) return false
    const parts = Array.from(children, ({ textContent }) => textContent?.trim() ?? '')
    return parts.every((part) => /^\S{1,20}$/.test(part))
  })
  const placeOf = (element: Element) => {
    const { top, left, height } = element.getBoundingClientRect()
    return Math.round((top + height / 2) / 10) * 100_000 + left
  }
  const acrossIn = (row: Element) =>
    Array.from(row.children)
      .sort((one, other) => placeOf(one) - placeOf(other))
      .map(({ textContent }) => textContent?.trim())
      .join(' ')
  const lists = (all('select', 200) as HTMLSelectElement[]).flatMap((list) => [
    [list.labels?.[0]?.firstChild?.textContent ?? '', list.selectedOptions[0]?.text ?? ''].join(' '),
    ...Array.from(list.querySelectorAll('optgroup'), ({ label }) => label),
  ])
  const suggested = (all('input[list]', 50) as HTMLInputElement[]).flatMap(({ list }) =>
    Array.from(list?.options ?? [], ({ value, label }) => (label === value ? value : `${value} ${label}`)).slice(
      0,
      200,
    ),
  )
  const fixed = 'input:is([readonly], :disabled):not([type=password])'
  const fields = (all(fixed, 200) as HTMLInputElement[]).map(({ value }) => value)
  const drawn = all('svg text', 5000).map((element) => element.textContent ?? '')
  const { vexoraDrawn = [], vexoraShown } = globalThis as {
    vexoraDrawn?: Iterable<string>
    vexoraShown?: Map<string, string>
  }
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
  const now = vexoraShown?.size ? (document.body?.innerText ?? '').replace(/\s+/g, ' ') : ''
  const gone = [...(vexoraShown?.values() ?? [])].filter((line) => !now.includes(line))
  // biome-ignore lint/performance/useDomNodeTextContent: the same.
  const hidden = fading.flatMap(({ innerText }) => innerText.split('\n'))
  const said = [
    ...written,
    ...lists,
    ...suggested,
    ...fields,
    ...hidden,
    ...turning,
    ...rows.map(acrossIn),
    ...gone,
  ].filter((text) => isSaying.test(text))
  return [...new Set([...said, ...drawn, ...vexoraDrawn])]
    .map((text) => text.replace(/\s+/g, ' ').trim())
    .filter((text) => /\p{L}{2}/u.test(text))
    .join('\n')
    .slice(0, 50_000)
}
