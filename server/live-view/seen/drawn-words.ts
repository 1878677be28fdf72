/**
 * Runs in each page before its own scripts, and keeps what is only drawn, or told in a window of the browser, or read aloud: for whoever sees or
 * hears it, it is a text like any other.
 */
export function keepDrawn(): void {
  const most = 2000
  /** The latest last. What is drawn anew all the time, such as a clock, takes the place of what stood there. */
  const lines = new Set<string>()
  const places = new Map<string, string>()
  // The page may read them, and take none away.
  const value = Object.freeze({ [Symbol.iterator]: () => lines.values() })
  Reflect.defineProperty(globalThis, 'vexoraDrawn', { value })
  let latest = { text: '', x: 0, y: 0 }
  /** Until what draws just now has ended. */
  let isDrawing = false
  const settle = () => {
    const place = `${latest.x} ${latest.y} ${latest.text.replace(/\p{Nd}+/gu, '0')}`
    const before = places.get(place)
    if (before !== undefined && before !== latest.text) lines.delete(before)
    places.set(place, latest.text)
  }
  const note = (text: string, x: number, y: number) => {
    const words = text.slice(0, 500)
    // Some draw each letter or each word by itself.
    const isOnLine = y === latest.y && x !== latest.x
    // Round a stamp it is the paper that turns.
    const isOnCurve = isDrawing && words.length === 1 && y === latest.y && x === latest.x
    const isNext = (isOnLine || isOnCurve) && latest.text !== '' && latest.text.length < most
    if (!isDrawing)
      queueMicrotask(() => {
        isDrawing = false
      })
    isDrawing = true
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
    if (ask)
      page[how] = (...given) => {
        const said = given.map((one) => `${one}`)
        return say(said[0]) && ask(...said)
      }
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
        // What is read twice may say two things.
        const said = `${text}`
        note(said, x, y)
        return draw.call(this, said, x, y, ...more)
      }
    }
  }
}

/** Runs in the page, and gives what `keepDrawn` has kept there. */
export function wordsKept(): string {
  const { vexoraDrawn = [] } = globalThis as { vexoraDrawn?: Iterable<string> }
  return Array.from(vexoraDrawn, (text) => text.replace(/\s+/g, ' ').trim()).join('\n')
}

/**
 * Runs in the page: what somebody reads there at another moment, or in a window of the browser. It comes by turns, is suggested by a field or said
 * below a film. What is longer than any page may be is cut where all of it is told (`drawn-page.ts`), which says so.
 */
export function wordsBeside(): string {
  const all = <Kind extends Element>(what: string) => Array.from(document.querySelectorAll<Kind>(what))
  // A banner may turn by its style alone.
  const turning = document.getAnimations().flatMap(({ effect }) => {
    if (!(effect instanceof KeyframeEffect)) return []
    const { target, pseudoElement } = effect
    const written = effect.getKeyframes().map(({ content }) => /"(.*)"/.exec(String(content))?.[1] ?? '')
    const isAway = target && !pseudoElement && getComputedStyle(target).display === 'none'
    // Each may be no more than a word.
    return [written.join(' '), isAway && target.parentElement?.checkVisibility() ? (target.textContent ?? '') : '']
  })
  const suggested = all<HTMLInputElement>('input[list]').flatMap(({ list }) =>
    Array.from(list?.options ?? [], ({ value, label }) => (label === value ? value : `${value} ${label}`)).slice(
      0,
      200,
    ),
  )
  const groups = all<HTMLOptGroupElement>('select optgroup').map(({ label }) => label)
  // A list that is open shows all its entries, one that nobody can choose is there to be read, and some are shown by another name.
  const entries = all<HTMLOptionElement>(
    'select:is([size], [multiple]) option, select option:is(:disabled, [label])',
  ).map(({ label }) => label)
  const drawings = all<SVGUseElement>('use').flatMap((one) => {
    const drawn = one.checkVisibility() ? document.getElementById(one.href.baseVal.slice(1)) : null
    return Array.from(
      drawn?.matches('text') ? [drawn] : (drawn?.querySelectorAll('text') ?? []),
      (text) => text.textContent ?? '',
    )
  })
  const films = all<HTMLMediaElement>('video, audio').flatMap(({ textTracks }) => Array.from(textTracks))
  const spoken = films.flatMap(({ mode, cues }) =>
    mode === 'showing' ? Array.from(cues ?? [], (cue) => (cue as VTTCue).text?.replace(/<[^>]*>/g, '') ?? '') : [],
  )
  const complaints = all<HTMLInputElement>('input, select, textarea').map(({ validity, validationMessage }) =>
    validity.customError ? validationMessage : '',
  )
  // The browser shows it under the mouse, be it on a heading. A mere name is none, and what costs something is told with all that is hidden.
  const titles = [
    ...all<HTMLElement>('[title]').map(({ title }) => title),
    ...all('svg title').map((one) => one.textContent ?? ''),
  ]
  const isLong = /(?:\p{L}+\P{L}+){5}\p{L}|\p{Lo}{8}/u
  const plain = titles.map((title) => title.slice(0, 2000).replace(/<[^<>]*>/g, ' '))
  // A calendar says the same of each of its hours.
  const forms = new Map(plain.map((title) => [title.replace(/\p{Nd}+/gu, '0'), title]))
  const hints = [...forms.values()].filter((title) => !/\d\s*\p{Sc}|\p{Sc}\s*\d/u.test(title) && isLong.test(title))
  // Where nothing is pressed a short one tells what is meant: a column that is called “L” may lend what is touched there. So are days and hours told.
  // Many a table is sorted by a press on such a heading.
  const meant = all<HTMLElement>(
    '[title]:not(a, a *, button, button *, input, select, textarea, iframe, img), :is(th, [role=columnheader]) [title]',
  ).flatMap(({ textContent, title }) => {
    const name = (textContent ?? '').trim().slice(0, 40)
    const isTold = title === name || isLong.test(title) || /\d{4}|\d:\d\d/.test(title)
    return isTold ? [] : [name, title].filter(Boolean).join(': ')
  })
  // A picture that is lost has its words stand there in its place.
  const lost = all<HTMLImageElement>('img[alt]').map(({ currentSrc, complete, naturalWidth, alt }) =>
    currentSrc && complete && naturalWidth === 0 ? alt : '',
  )
  return [
    document.title,
    ...lost,
    ...turning,
    ...suggested,
    ...groups,
    ...entries,
    ...drawings,
    ...spoken,
    ...complaints,
    ...hints,
    ...meant,
  ]
    .map((text) => text.replace(/\s+/g, ' ').trim())
    .filter((text) => /\p{L}{2}|\p{Lo}/u.test(text))
    .join('\n')
    .slice(0, 300_000)
}

/**
 * Runs in the page, too: what stands in closed parts of it, behind “Conditions ⌄”, line by line. A part that no control opens may be there for
 * scripts alone, and a menu says nothing by its links. Only a sentence with a sum is told whatever opens it, be it a mouse on an ⓘ. The one that
 * matters may be the last of hundreds, so what is too much to be read is told by the line `unread`.
 */
export function wordsBehind(unread: string): string {
  let left = 100_000
  const all = (what: string) => Array.from(document.querySelectorAll(what))
  const choices = 'input:is([type=radio], [type=checkbox], [type=number]), select, button + button, [role=radio]'
  /** What a control names, or what lies next to one that is closed. */
  const openedBy = (control: Element) => {
    const named = Array.from(control.attributes, ({ name, value }) =>
      /^(?:class|style)$/.test(name) ? [] : value.slice(0, 500).split(/[^\w-]+/),
    )
    const below = control.nextElementSibling ?? control.parentElement?.nextElementSibling
    // Some have no word for it. But a part with something to choose from, right below a control, is opened by that.
    const isClosed = control.matches('[aria-expanded=false]') || below?.querySelector(choices) != null
    const next = isClosed && below
    return [...named.flat().map((id) => document.getElementById(id)), next || null]
  }
  const opened = all('a, button, [role=button], [aria-expanded]').flatMap(openedBy)
  const closed = opened.flatMap((one) => (one && !one.checkVisibility() && !one.matches('script, style') ? one : []))
  /** How much the ground and the frame of a control differ from what it lies on. */
  const weightOf = (control: Element): number => {
    const lightsIn = (colour: string) => {
      const [red = 0, green = 0, blue = 0, alpha = 1] = (colour.match(/[\d.]+/g) ?? []).map(Number)
      return alpha < 0.1 ? null : [red, green, blue]
    }
    let ground: number[] | null = null
    for (let around = control.parentElement; around && !ground; around = around.parentElement)
      ground = lightsIn(getComputedStyle(around).backgroundColor)
    const { backgroundColor, borderTopColor, borderTopWidth } = getComputedStyle(control)
    const far = (colour: string) =>
      lightsIn(colour)?.reduce((sum, light, at) => sum + Math.abs(light - (ground?.[at] ?? 255)), 0) ?? 0
    return far(backgroundColor) * 2 + (Number.parseFloat(borderTopWidth) > 0 ? far(borderTopColor) : 0)
  }
  const isChoice = (one: Element) => one.matches('button:not(form [type=submit]), [role=radio], [role=button]')
  const isInWindow = (one: Element | null): boolean =>
    one !== null &&
    (one.matches('dialog, [role$=dialog]') ||
      getComputedStyle(one).position === 'fixed' ||
      isInWindow(one.parentElement))
  /** Which of several buttons is set, many a page only draws. In a window one of them may be filled that is a deed. */
  const setAmong = (parent: Element): Element[] | null => {
    const alike = Array.from(parent.children).filter(isChoice)
    if (alike.length < 2 || isInWindow(parent)) return null
    const told = alike.filter((one) => one.matches('[aria-checked=true], [aria-pressed=true], [aria-selected=true]'))
    const weights = told.length > 0 ? [] : alike.map(weightOf)
    const most = weights.reduce((one, other) => Math.max(one, other), 0)
    const set = told.length > 0 ? told : alike.filter((_, at) => weights[at] === most)
    return set.length === alike.length ? null : set
  }
  // A closed list may have a thousand of them.
  const known = new Map<Element, Element[] | null>()
  const stateOf = (control: Element): '◉' | '○' | '' => {
    const parent = control.parentElement
    if (!parent || !isChoice(control)) return ''
    if (!known.has(parent)) known.set(parent, setAmong(parent))
    const set = known.get(parent)
    return set ? (set.includes(control) ? '◉' : '○') : ''
  }
  /** “6” in “How many”. Of two hundred countries only the one that is chosen matters. */
  const heldBy = (field: HTMLSelectElement | HTMLInputElement): string => {
    if (field instanceof HTMLInputElement)
      return /^(?:text|number|range|date|time|month|week)$/.test(field.type) ? field.value.slice(0, 100) : ''
    const entries = Array.from(field.options, ({ selected, label }) => (selected ? `◉ ${label}` : `○ ${label}`))
    return (entries.length > 12 ? entries.filter((one) => one.startsWith('◉')) : entries).join(' ')
  }
  /** None of it is laid out. */
  const textIn = (part: Element): string => {
    const whole = part.children.length === 1 ? part.textContent?.trim() : undefined
    return Array.from(part.childNodes, (child) => {
      left -= 1
      if (child.nodeType === 3) return (child as Text).data.replace(/\s+/g, ' ')
      if (child.nodeType !== 1 || left < 0) return ''
      const inner = child as Element
      // What is set there goes along. Many a kit draws a box of its own.
      if (inner.matches('[type=checkbox], [type=radio]')) return (inner as HTMLInputElement).checked ? ' ◉ ' : ' ○ '
      if (inner.matches('select, input')) return ` ${heldBy(inner as HTMLSelectElement | HTMLInputElement)} `
      const { display } = getComputedStyle(inner)
      const state = display === 'none' ? '' : stateOf(inner)
      if (state) return ` ${state} ${textIn(inner)} `
      if (display === 'none' || (inner.matches('a, button') && inner.textContent?.trim() === whole)) return ''
      return /^(?:inline|contents)/.test(display) ? textIn(inner) : `\n${textIn(inner)}\n`
    }).join('')
  }
  /** What has no box of its own is shown where its parent is. */
  const isShown = (part: Element | null): boolean =>
    part !== null &&
    (part.checkVisibility({ opacityProperty: true, visibilityProperty: true }) ||
      (getComputedStyle(part).display === 'contents' && isShown(part.parentElement)))
  const undrawn = all('body *').filter(
    (one) => !isShown(one) && isShown(one.parentElement) && !one.matches('script, style, noscript, template'),
  )
  const isSentence = /(?<!\p{L})(?:\p{L}+\P{L}+){3}\p{L}|\p{Lo}{4}/u
  const hasSum = /\p{Sc} ?\d|\d ?(?:\p{Sc}|(?:EUR|USD|GBP|CHF|kr|zł|Kč|Ft|lei)(?!\p{L}))/u
  const lines = (parts: Iterable<Element>) => Array.from(parts, textIn).join('\n').split('\n')
  const opening = lines(new Set([...closed, ...all('details:not([open])')]))
  /** The browser shows a title under the mouse, and many a style what an attribute says. Data for scripts is none. */
  const hints = all('body *').flatMap((one) =>
    Array.from(one.attributes, ({ name, value }) =>
      /^(?:title|data-|aria-desc)/.test(name) && !/^\s*[[{]/.test(value) && /\d/.test(value)
        ? value
            .slice(0, 2000)
            .replace(/<[^<>]*>/g, ' ')
            .replace(/\s+/g, ' ')
        : '',
    ),
  )
  const costing = [...lines(undrawn), ...hints].filter((line) => isSentence.test(line) && hasSum.test(line))
  /** An “ⓘ” is there for nothing else than what it tells under the mouse. */
  const isSign = (one: Element | null) =>
    one !== null &&
    !one.closest('a, button') &&
    !one.matches(':has(a, button, input)') &&
    (one.textContent ?? '').length < 1000 &&
    isShown(one) &&
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden there is what the sign shows.
    !/[\p{L}\p{N}]{2}/u.test('innerText' in one ? String(one.innerText) : '')
  /** Or a word has it: “flexible” is for whoever joins. It stands in the middle of a line, as no window or menu does. */
  const isOfWord = (one: Element) =>
    !one.closest('a, button') &&
    !one.matches(':has(a, button, input)') &&
    [...(one.parentElement?.childNodes ?? [])].some(
      (near) => near.nodeType === 3 && /\p{L}{2}/u.test((near as Text).data),
    )
  const isHint = (one: Element) =>
    one.matches('[role=tooltip]') || isSign(one.parentElement) || isSign(one.previousElementSibling) || isOfWord(one)
  const hinting = lines(undrawn.filter(isHint))
  const told = all('body *').flatMap((one) =>
    Array.from(one.attributes, ({ name, value }) =>
      /^(?:title|data-)/.test(name) &&
      isSentence.test(value) &&
      !/[{}[\]<>=;_]/.test(value) &&
      (isSign(one) || (name !== 'title' && isOfWord(one) && isShown(one)))
        ? value
        : '',
    ),
  )
  const explaining = [...hinting, ...told].filter((line) => isSentence.test(line))
  return [...new Set([...opening, ...costing, ...explaining, ...(left < 0 ? [unread] : [])])]
    .filter((line) => /\p{L}{2}|\p{Lo}/u.test(line))
    .map((line) => line.trim())
    .join('\n')
    .slice(0, 300_000)
}
