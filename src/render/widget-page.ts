/*
 * Builds the whole document that an HTML widget runs in: colours, basic styles, the widget's HTML
 * and a script that talks to the page around. The styles are put together once, when the module
 * loads, while the look and the id go in with each document. After that the frame and its parent
 * share nothing but messages, which carry the widget's id.
 */
import { escapeText } from '#kit/markup'
import { fallback104, type Widget } from '#render/widget-record'

interface Colour {
  light: string
  dark: string
  /** For looks that have no colours of their own here. */
  other: string
}

/** Widgets are written for these names. */
const colours: Record<string, Colour> = {
  bg: { light: '#FFFFFF', dark: '#0a0a12', other: '#f5f3f8' },
  surface: { light: '#ffffff', dark: '#181822', other: '#fffdfb' },
  'surface-muted': { light: '#eef0f6', dark: '#101018', other: '#ebe6f0' },
  text: { light: '#12121a', dark: '#f0f0f5', other: '#241f2b' },
  muted: { light: '#6b6b80', dark: '#8888a0', other: '#5f5668' },
  border: { light: '#dde0ea', dark: '#2a2a38', other: '#d9d2de' },
  accent: { light: '#0077cc', dark: '#1a9fff', other: '#5a44b8' },
  'on-accent': { light: '#ffffff', dark: '#ffffff', other: '#ffffff' },
  focus: { light: '#0077cc', dark: '#1a9fff', other: '#5a44b8' },
  shadow: { light: 'rgba(0,0,0,.12)', dark: 'rgba(0,0,0,.5)', other: 'rgba(60,35,75,.16)' },
}

/**
 * The light `bg`, for one, becomes `--ovrin-widget-bg: #FFFFFF;`.
 */
const paletteOf = (look: 'light' | 'dark') =>
  Object.entries(colours)
    .map(([name, colour]) => `--ovrin-widget-${name}: ${colour[look]};`)
    .join(' ')

/**
 * Only light and dark define the variables, so under another look the fallback inside `var()`
 * takes effect: `bg` is then `#f5f3f8`. A name that isn't in the table throws as soon as the
 * module loads.
 */
const colour = (name: string) => `var(--ovrin-widget-${name}, ${colours[name]!.other})`

const styles = `
  :root { color-scheme: light; }
  :root[data-theme="light"] { ${paletteOf('light')} }
  :root[data-theme="dark"] { color-scheme: dark; ${paletteOf('dark')} }
  * { box-sizing: border-box; }
  body { margin: 0; background: ${colour('bg')}; color: ${colour('text')}; font: 15px/1.5 system-ui, sans-serif; overflow-wrap: break-word; }
  .w104 { padding: 16px; border: 1px solid ${colour('border')}; border-radius: 12px; background: ${colour('surface')}; }
  .w104 > :first-child { margin-top: 0; }
  .w104 > :last-child { margin-bottom: 0; }
  p { margin: 0 0 12px; }
  img { max-width: 100%; }
  a { color: ${colour('accent')}; }
  button, input, select { min-height: 40px; padding: 4px 16px; border: 1px solid ${colour('border')}; border-radius: 8px; background: ${colour('surface')}; color: inherit; font: inherit; }
  button { font-weight: 550; cursor: pointer; }
  button.primary { border-color: transparent; background: ${colour('accent')}; color: ${colour('on-accent')}; }
  button:disabled { opacity: .6; cursor: default; }
  :focus-visible { outline: 2px solid ${colour('focus')}; outline-offset: 2px; }`

/** The document of an HTML widget, for a frame of its own. Empty for the other kinds, which need none. */
export function buildSrcdoc104(widget: Widget, look = 'light'): string {
  if (widget.kind !== 'html') return ''
  // The script stands after the content, so the first height it reports already counts what has
  // been parsed.
  return `<!doctype html>
<html data-theme="${escapeText(look)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<style>${styles}</style>
</head>
<body>
<div class="w104">${widget.html ?? ''}</div>
<div data-fallback104 hidden>${escapeText(fallback104(widget))}</div>
<script>${bridge(widget.id)}</script>
</body>
</html>`
}

/** Keeps what the user does in the page around, since the frame itself can store nothing. */
function bridge(id: string): string {
  return `(function () {
  var id = ${JSON.stringify(String(id)).replaceAll('<', '\\u003c')}
  var state = {}
  function tell(type, more) {
    try { parent.postMessage(Object.assign({ widget104: true, id: id, type: type }, more), '*') } catch (error) {}
  }
  function tellHeight() { tell('height', { h: document.body.scrollHeight }) }
  window.ovrinWidget = {
    getState: function (defaults) { return (state = Object.assign({}, defaults, state)) },
    setState: function (next) { state = next || {}; tell('state', { state: state }) }
  }
  addEventListener('message', function (event) {
    var said = event.data
    if (event.source !== parent || !said || !said.widget104 || said.id !== id || said.type !== 'state') return
    state = said.state || {}
    if (typeof window.__onWidgetState104 === 'function') window.__onWidgetState104(state)
  })
  addEventListener('load', function () { tellHeight(); setTimeout(tellHeight, 500) })
  tell('ready', { state: state })
  tellHeight()
})()`
}
