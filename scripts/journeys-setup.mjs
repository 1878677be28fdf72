// Runs once before the journeys: they all go through one build, in one kind of browser.
import { build } from './build.mjs'
import { ensureChromium } from './chromium.mjs'

export async function setup({ provide }) {
  provide('chromium', ensureChromium())
  provide('build', await build())
}
