// Finds the browser that the journeys and the measures run in.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

/** Its path, or null where there is none. */
export function findChromium() {
  return process.env.CHROME_PATH || find(names)
}

/** As root on Debian or one of its kin, a missing browser is installed. */
export function ensureChromium() {
  const found = findChromium()
  if (found) return found
  install('chromium')
  const installed = findChromium()
  if (installed) return installed
  throw new Error('There is no Chromium here. Install it, or name another Chrome with CHROME_PATH.')
}

/**
 * Chromium without the windows around its pages, which nobody sees in a test: it takes a fifth less of the processor.
 * Where there is none, Chromium itself does.
 */
export function ensureShell() {
  const chromium = ensureChromium()
  if (process.env.CHROME_PATH) return chromium
  if (!find([shell])) install(shell)
  return find([shell]) ?? chromium
}

const shell = 'chromium-headless-shell'

function find(names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path)) ?? null
}

function install(name) {
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) return
  console.log(`Installing ${name}…`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const options = { stdio: ['ignore', 'ignore', 'inherit'], env }
  spawnSync('apt-get', ['update'], options)
  spawnSync('apt-get', ['install', '--yes', '--no-install-recommends', name], options)
}
