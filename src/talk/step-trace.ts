import { html, paint } from '#kit/markup'

const states: Record<string, string> = { '✓': 'ok', '✕': 'err', '>': 'run' }

/** Shows in a message's row what is being done for it. Each call replaces the lines before. */
export function addTrace(row: Element | null, lines: readonly string[]): void {
  const content = row?.querySelector('.content')
  if (!content) return
  const trace = content.querySelector('.trace') ?? insertTrace(content)
  paint(
    trace,
    lines.map((line) => html`<div class="step ${states[line[0] ?? '']}">${line}</div>`),
  )
}

function insertTrace(content: Element): Element {
  const trace = document.createElement('div')
  trace.className = 'trace'
  const text = content.querySelector(':scope > .text')
  if (text) text.before(trace)
  else content.prepend(trace)
  return trace
}

/** What is running now, where a trace says so. */
export function runningStep(row: Element | null): string {
  const running = [...(row?.querySelectorAll('.trace .step.run') ?? [])].at(-1)
  return running?.textContent?.replace(/^>\s*/, '').trim() ?? ''
}
