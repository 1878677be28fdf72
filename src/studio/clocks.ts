import { late } from '#core/late'
import { clockText } from '#rules/time/durations'

/** "1:05" since then. */
export function genElapsed136(start: number): string {
  return clockText((Date.now() - start) / 1000)
}

let ticker: ReturnType<typeof setInterval> | undefined

/**
 * Each `<span class="gen-run-clock136" data-gen-started="…">` on the page shows how long that is ago, for as long as there
 * are any. What is being made is followed wherever it is shown: the tab that has ordered it may be closed by now.
 */
export function genStartClock136(): void {
  void late.resumeOrders?.()
  genRenderRunClocks136()
  ticker ??= setInterval(genRenderRunClocks136, 1000)
}

export function genRenderRunClocks136(): void {
  const clocks = document.querySelectorAll<HTMLElement>('.gen-run-clock136')
  for (const clock of clocks) clock.textContent = genElapsed136(Number(clock.dataset.genStarted))
  if (clocks.length > 0) return
  clearInterval(ticker)
  ticker = undefined
}
