// Runs once before the tests that open pages in a browser.
import { ensureChromium, ensureShell } from './chromium.mjs'

export function setup({ provide }) {
  provide('chromium', ensureChromium())
  provide('shell', ensureShell())
}
