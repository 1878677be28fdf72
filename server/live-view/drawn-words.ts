/** Runs in each page before its own scripts, and keeps what is only drawn: for whoever sees it, it is a text like any other. */
export function keepDrawn(): void {
  const most = 2000
  const lines: string[] = []
  Object.assign(globalThis, { vexoraDrawn: lines })
  let lastY: number | undefined
  const note = (text: unknown, y: number) => {
    const words = String(text).slice(0, 500)
    const isNext = y === lastY && lines.length > 0
    lastY = y
    // Some draw each letter or each word by itself.
    if (isNext) lines[lines.length - 1] += `${words.trim().length > 1 ? ' ' : ''}${words}`
    else if (!lines.includes(words)) lines.push(words)
    if (lines.length > most || (lines.at(-1) ?? '').length > most) lines.shift()
  }
  for (const kind of ['CanvasRenderingContext2D', 'OffscreenCanvasRenderingContext2D']) {
    const drawing = (globalThis as unknown as Record<string, { prototype: CanvasRenderingContext2D } | undefined>)[kind]
    if (!drawing) continue
    for (const how of ['fillText', 'strokeText'] as const) {
      const draw = drawing.prototype[how]
      drawing.prototype[how] = function (this: CanvasRenderingContext2D, text, x, y, ...more) {
        note(text, y)
        return draw.call(this, text, x, y, ...more)
      }
    }
  }
}

/** Runs in the page: all that somebody sees there, also what stands in a part that keeps to itself, or is drawn. */
export function wordsSeen(): string {
  const page = globalThis as unknown as { vexoraRoots?: WeakMap<Element, ShadowRoot>; vexoraDrawn?: string[] }
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
  const textOf = (element: Element) => (element as HTMLElement).innerText ?? ''
  const inRoots = (outer: ParentNode): string[] =>
    Array.from(outer.querySelectorAll('*')).flatMap((element) => {
      const root = element.shadowRoot ?? page.vexoraRoots?.get(element)
      const shown = Array.from(root?.children ?? []).filter((one) => one.checkVisibility())
      return root ? [...shown.map(textOf), ...inRoots(root)] : []
    })
  const { body } = document
  return [...(body ? [textOf(body), ...inRoots(body)] : []), ...(page.vexoraDrawn ?? [])].join('\n').slice(0, 200_000)
}
