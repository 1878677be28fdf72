/**
 * Runs in each page before its own scripts, and keeps what is only drawn, or told in a window of the browser, or read aloud: for whoever sees or
 * hears it, it is a text like any other.
 */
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
  const say = (text: unknown) => {
    lines.add(String(text ?? '').slice(0, most))
    return true
  }
  const page = globalThis as unknown as Record<string, ((...given: unknown[]) => unknown) | undefined>
  for (const how of ['alert', 'confirm', 'prompt']) {
    const ask = page[how]
    if (ask) page[how] = (...given) => say(given[0]) && ask(...given)
  }
  const voice = (globalThis as { SpeechSynthesis?: { prototype: SpeechSynthesis } }).SpeechSynthesis?.prototype
  const speak = voice?.speak
  if (speak)
    voice.speak = function (one) {
      say(one?.text)
      return speak.call(this, one)
    }
  if (page.Notification)
    page.Notification = new Proxy(page.Notification, {
      construct(target, [title, more]) {
        say([title, (more as NotificationOptions | undefined)?.body].filter(Boolean).join(' '))
        return Reflect.construct(target, [title, more])
      },
    })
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
 * and a line that an endless list has taken away again. It gives what reads the whole page, for where nobody has listened so far. With
 * `isInParts` it watches those parts of the page that have a tree of their own, and its frames, and has to run among the page's own scripts.
 */
export function keepShown(isInParts = false): () => void {
  const most = { lines: 500, letters: 500, parts: 100, wait: 250, unread: 60_000, read: 600_000 }
  const page = globalThis as { vexoraReadAt?: number }
  // As long as scripts of the page can't have changed them.
  const { apply } = Reflect
  const innerText = Object.getOwnPropertyDescriptor(HTMLElement.prototype, 'innerText')!.get!
  const textIn = (node: Node): string =>
    node.nodeType === 3 ? (node as Text).data : node instanceof HTMLElement ? apply(innerText, node, []) : ''
  /** By their words, whatever numbers are in them. The latest last. */
  const lines = new Map<string, string>()
  const roots = new Set<WeakRef<ShadowRoot>>()
  const changed = new Set<Node>()
  const isSeen = { opacityProperty: true, visibilityProperty: true }
  const saying = ['placeholder', 'title']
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
    if (!isInParts) keep(document.title)
    const parts = changed.size > most.parts && !isInParts ? [document.body] : [...changed].slice(-most.parts)
    changed.clear()
    for (const part of parts) {
      const element = part?.nodeType === 3 ? (part.getRootNode() as ShadowRoot).host : (part as Element | null)
      if (!part?.isConnected || element?.checkVisibility?.(isSeen) === false) continue
      for (const line of textIn(part).split('\n')) keep(line)
    }
    while (lines.size > most.lines) lines.delete(lines.keys().next().value!)
  }
  const observer = new MutationObserver((changes) => {
    // Nobody reads it for the assistant, or not any more.
    const isRead = page.vexoraReadAt !== undefined
    if (performance.now() > (isRead ? page.vexoraReadAt! + most.read : most.unread)) return
    for (const { target, attributeName, oldValue } of changes) {
      // The grey letters of a field turn, too, and are no text of the page.
      if (attributeName && saying.includes(attributeName)) keep(oldValue ?? '')
      const isRoot = target.nodeType === 11
      const parts = isRoot ? target.childNodes : [target.nodeType === 3 ? (target.parentElement ?? target) : target]
      for (const part of parts) if (part.nodeType !== 9) changed.add(part)
    }
    if (!isWaiting) setTimeout(read, most.wait)
    isWaiting = true
  })
  const states = ['class', 'style', 'hidden', 'open']
  const all = { subtree: true, childList: true, characterData: true, attributes: true, attributeOldValue: true }
  const what = { ...all, attributeFilter: [...states, ...saying] }
  // Each document is watched once.
  if (isInParts !== (window === top)) observer.observe(document, what)
  if (!isInParts) Object.assign(globalThis, { vexoraShown: lines })
  else {
    const watch = (root: ShadowRoot) => {
      roots.add(new WeakRef(root))
      observer.observe(root, what)
    }
    const { attachShadow } = Element.prototype
    Element.prototype.attachShadow = function (how) {
      const root = attachShadow.call(this, how)
      watch(root)
      return root
    }
    // Some come with the markup.
    addEventListener('DOMContentLoaded', () => {
      for (const { shadowRoot } of document.querySelectorAll('*')) if (shadowRoot) watch(shadowRoot)
    })
    const nowIn = (one: WeakRef<ShadowRoot>) => {
      const root = one.deref()
      if (!root) roots.delete(one)
      return root?.host.checkVisibility(isSeen) ? Array.from(root.childNodes, textIn) : []
    }
    const vexoraGone = () => {
      if (lines.size === 0) return []
      const now = [document.body ? textIn(document.body) : '', ...[...roots].flatMap(nowIn)]
        .join(' ')
        .replace(/\s+/g, ' ')
      return [...lines.values()].filter((line) => !now.includes(line))
    }
    Object.assign(globalThis, { vexoraGone })
  }
  return () => {
    if (document.body) changed.add(document.body)
    read()
  }
}

/** Runs in the page, and gives what `keepDrawn` has kept there, and `keepShown` in its parts. */
export function wordsKept(): string {
  const page = globalThis as { vexoraDrawn?: Iterable<string>; vexoraGone?: () => string[]; vexoraReadAt?: number }
  page.vexoraReadAt = performance.now()
  const all = [...(page.vexoraDrawn ?? []), ...(page.vexoraGone?.() ?? [])]
  return all.map((text) => text.replace(/\s+/g, ' ').trim()).join('\n')
}

/**
 * Runs in the page: what somebody reads there at another moment, or in a window of the browser. It has stood there until something else came, comes by
 * turns, is suggested by a field or said below a film.
 */
export function wordsBeside(): string {
  const page = globalThis as { vexoraReadAt?: number; vexoraShown?: Map<string, string> }
  page.vexoraReadAt = performance.now()
  const all = <Kind extends Element>(what: string) => Array.from(document.querySelectorAll<Kind>(what)).slice(0, 500)
  // A banner may turn by its style alone.
  const turning = document.getAnimations().flatMap(({ effect }) => {
    if (!(effect instanceof KeyframeEffect)) return []
    const { target, pseudoElement } = effect
    const written = effect.getKeyframes().map(({ content }) => /"(.*)"/.exec(String(content))?.[1] ?? '')
    const isAway = target && !pseudoElement && getComputedStyle(target).display === 'none'
    return [...written, isAway && target.parentElement?.checkVisibility() ? (target.textContent ?? '') : '']
  })
  const suggested = all<HTMLInputElement>('input[list]').flatMap(({ list }) =>
    Array.from(list?.options ?? [], ({ value, label }) => (label === value ? value : `${value} ${label}`)).slice(
      0,
      200,
    ),
  )
  const groups = all<HTMLOptGroupElement>('select optgroup').map(({ label }) => label)
  const films = all<HTMLMediaElement>('video, audio').flatMap(({ textTracks }) => Array.from(textTracks))
  const spoken = films.flatMap(({ mode, cues }) =>
    mode === 'showing' ? Array.from(cues ?? [], (cue) => (cue as VTTCue).text?.replace(/<[^>]*>/g, '') ?? '') : [],
  )
  const complaints = all<HTMLInputElement>('input, select, textarea').map(({ validity, validationMessage }) =>
    validity.customError ? validationMessage : '',
  )
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
  const now = page.vexoraShown?.size ? (document.body?.innerText ?? '').replace(/\s+/g, ' ') : ''
  const gone = [...(page.vexoraShown?.values() ?? [])].filter((line) => !now.includes(line))
  // A picture that is lost has its words stand there in its place.
  const lost = all<HTMLImageElement>('img[alt]').map(({ currentSrc, complete, naturalWidth, alt }) =>
    currentSrc && complete && naturalWidth === 0 ? alt : '',
  )
  return [document.title, ...lost, ...turning, ...suggested, ...groups, ...spoken, ...complaints, ...gone]
    .map((text) => text.replace(/\s+/g, ' ').trim())
    .filter((text) => /\p{L}\P{L}+\p{L}|\p{Lo}{4}/u.test(text))
    .join('\n')
    .slice(0, 50_000)
}
