import type { Context } from 'hono'
import { escapeText } from '#kit/markup'
import { films, standsAsItIs } from '#rules/pages/sites-asked'
import type { Reach } from '#rules/safety/reach'
import handsFiles from '../../../src/render/hands-files.js?raw'
import withoutCalls from '../../../src/render/without-calls.js?raw'
import writtenWindow from '../../../src/render/written-window.js?raw'
import pageAround from './page-around.js?raw'
import pageStorage from './page-storage.js?raw'
import pageWithin from './page-within.js?raw'
import { newId } from './shared-chats'

/** Few browsers keep to a list of places to which a page may lead, and none looks at what it saves. What is no browser runs no page. */
export function needsFrame(context: Context): boolean {
  return /AppleWebKit\/|Gecko\/\d/.test(context.req.header('User-Agent') ?? '')
}

/** Whether the page itself is wanted, for the frame in the document around it. */
export function isForFrame(context: Context): boolean {
  return context.req.query('within') !== undefined && context.req.header('Sec-Fetch-Dest') !== 'document'
}

/** All that the page's own scripts find there already. */
export const startWithin: string = [withoutCalls, handsFiles, pageWithin, writtenWindow, pageStorage].join('\n')

interface Around {
  title: string
  open: Reach
  /** Nobody else keeps anything at this address. */
  keeps: boolean
  /** Runs there before the page is shown. */
  before: string
}

export function documentAround({ title, open, keeps, before }: Around): { html: string; policy: string } {
  const word = newId()
  const may = 'scripts forms modals pointer-lock'.replace(/\S+/g, 'allow-$&')
  const kinds = { quiet: standsAsItIs.source, films: { name: films.name.source, start: films.start.source } }
  // What the browser has let Vexora hear or see, a page at the same address would hear and see as well. Where the user is, the document around it tells.
  const devices = keeps ? ' camera; microphone;' : ''
  const data = escapeText(JSON.stringify({ ...open, keeps, ...kinds }))
  return {
    policy: `default-src 'none'; style-src 'nonce-${word}'; script-src 'nonce-${word}'; frame-src 'self'; base-uri 'none'; frame-ancestors 'self'`,
    html: `<!doctype html>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeText(title)}</title>
<style nonce="${word}">html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0 }</style>
<iframe title="${escapeText(title)}" sandbox="${may}" allow="autoplay;${devices} clipboard-write; fullscreen" data-open="${data}"></iframe>
<script nonce="${word}">${before}\n${pageAround}</script>`,
  }
}
