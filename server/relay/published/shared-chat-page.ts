import { createHash } from 'node:crypto'
import { runInNewContext } from 'node:vm'
import { escapeText } from '#kit/markup'
import { inTextOnly } from '#render/outside-code'
import { parseMarkdown } from '#render/parser'
import tokens from '../../../web/styles/tokens.css?raw'

export interface SharedChat {
  title: string
  messages: { role: 'user' | 'assistant'; content: string; files?: string[] }[]
  /** What was left out. */
  notice: string
}

/**
 * As the app shows what strangers have written: none of its markup comes through, and nothing is loaded. Addresses stand
 * there in full, so that everybody sees where a link leads.
 */
function format(text: string, milliseconds: number): string {
  if (text.length > longestFormatted || milliseconds < 1) return asWritten(text)
  try {
    return within(milliseconds, () =>
      inTextOnly(parseMarkdown(text, { outsideText: true }), (words) =>
        words.replace(
          /https?:\/\/(?:&amp;|[^\s<&)])+(?<![.,;:!?])/gi,
          '<a href="$&" rel="noopener noreferrer nofollow">$&</a>',
        ),
      ),
    )
  } catch {
    // Nested deeper than the parser can go, or made to keep it busy.
    return asWritten(text)
  }
}

/** Ends the work when its time is over, wherever it stands. */
function within<Result>(milliseconds: number, work: () => Result): Result {
  return runInNewContext('work()', { work }, { timeout: Math.ceil(milliseconds) })
}

function asWritten(text: string): string {
  return `<pre>${escapeText(text)}</pre>`
}

/** Everybody waits while a page is made. What is left after this long is shown as it was written. */
const patienceMs = 800
const longestFormatted = 100_000

const light = /\[data-theme="light"\] (\{[^}]*\})/.exec(tokens)?.[1] ?? ''

const style = `${tokens}
@media (prefers-color-scheme: light) { :root ${light} }
* { box-sizing: border-box; margin: 0 }
body { max-width: 46rem; margin: auto; padding: 2rem 1rem 4rem; background: var(--page); color: var(--ink); font: 1rem/1.6 var(--sans); overflow-wrap: anywhere }
header { margin-bottom: 2.5rem }
header a { color: var(--ink-soft); font-weight: 600; text-decoration: none }
h1 { margin-top: 1.5rem; font-size: 1.75rem; line-height: 1.25; letter-spacing: -0.02em }
header p, .files { color: var(--ink-soft); font-size: 0.875rem }
header p { margin-top: 0.5rem }
article { margin-top: 1.75rem }
article > * + *, blockquote > * + * { margin-top: 0.9em }
article :is(h1, h2, h3, h4) { font-size: 1.1em; letter-spacing: 0 }
article > :is(h1, h2, h3, h4) { margin-top: 1.5em }
.user { width: fit-content; max-width: 85%; margin-inline-start: auto; padding: 0.5rem 1rem; border-radius: 12px; background: var(--fill) }
.name { position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%) }
.name + * { margin-top: 0 }
a { color: var(--accent) }
ul, ol { padding-inline-start: 1.5em }
code, pre { font-family: var(--mono); font-size: 0.875em }
pre { padding: 1rem; overflow-x: auto; border: 1px solid var(--line); border-radius: 12px; background: var(--panel); white-space: pre-wrap }
table { display: block; overflow-x: auto; border-collapse: collapse }
th, td { padding: 0.4em 1em 0.4em 0; border-bottom: 1px solid var(--line); text-align: start; vertical-align: top; overflow-wrap: break-word }
blockquote { padding-inline-start: 1em; border-inline-start: 2px solid var(--edge) }
hr { border: 0; border-top: 1px solid var(--line) }
`

/** Should a text find its way around the renderer, it can still run nothing and call nobody. */
export const sharePolicy: string = [
  "default-src 'none'",
  `style-src 'sha256-${createHash('sha256').update(style).digest('base64')}'`,
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ')

const names = { user: 'The user', assistant: 'Vexora' }

/** What people see who open the link. `home` is where Vexora itself is. */
export function sharePage(chat: SharedChat | null, home: string): string {
  const { title, notice, messages } = chat ?? missing
  const end = performance.now() + patienceMs
  const rows = messages.map(({ role, content, files = [] }) => {
    const text = format(content, end - performance.now())
    const list = files.length > 0 ? `<p class="files">${files.map(escapeText).join(' · ')}</p>` : ''
    // A text that stands alone was said to nobody.
    const name = messages.length > 1 ? `<p class="name">${names[role]}</p>` : ''
    return `<article class="${role}" dir="auto">${name}${text}${list}</article>`
  })
  return `<!doctype html>
<html lang="en-GB">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${chat ? 'Shared by somebody: ' : ''}${escapeText(title)} · Vexora</title>
<style>${style}</style>
</head>
<body>
<header><a href="${escapeText(home)}">Vexora</a>${chat ? '<p>Somebody has shared this. It is no message from Vexora to you.</p>' : ''}<h1 dir="auto">${escapeText(title)}</h1>${notice && `<p>${escapeText(notice)}</p>`}</header>
<main>${rows.join('\n')}</main>
</body>
</html>
`
}

const missing: SharedChat = {
  title: 'This shared chat is no longer there',
  notice: 'Shared chats are kept for 90 days, unless whoever shared them takes them back earlier.',
  messages: [],
}
