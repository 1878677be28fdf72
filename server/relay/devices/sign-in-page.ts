/*
 * Wraps a piece of HTML in a complete small document with its own style, so that a page needs
 * nothing else to be loaded.
 */
import { html, raw } from 'hono/html'

/**
 * Put in through raw, which escapes nothing, so no text from a request belongs in here.
 */
const style = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
  body { display: grid; place-items: center; min-height: 100svh; margin: 0 }
  main { box-sizing: border-box; max-width: 26rem; padding: 1.5rem }
  h1 { margin: 0 0 .5rem; font-size: 1.375rem; line-height: 1.3 }
  p { margin: .5rem 0 }
  form { display: flex; gap: .75rem; margin-top: 1.5rem }
  button { flex: 1; min-height: 2.75rem; border: 1px solid; border-radius: .5rem; font: inherit }
`

/** What a browser shows between the app and a provider. */
export function page(content: ReturnType<typeof html>) {
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>Sign-in</title>
        <style>${raw(style)}</style>
      </head>
      <body><main>${content}</main></body>
    </html>`
}

/**
 * Built once on loading and the same for everybody.
 */
export const over = page(html`<h1>This sign-in is over</h1><p>Go back to Vexora and start it again.</p>`)
