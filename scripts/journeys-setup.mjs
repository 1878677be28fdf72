// Runs once before the journeys: they all go through one build, in one kind of browser.
import { build, placeOfBuild } from './build.mjs'
import { ensureChromium, ensureShell } from './chromium.mjs'

export async function setup({ provide }) {
  provide('chromium', ensureChromium())
  // Times are measured in the browser that users have.
  provide('shell', process.env.MEASURE ? ensureChromium() : ensureShell())
  provide('build', process.env.BUILD_COMES ? placeOfBuild() : await build())
}
