// Installs the packages that package-lock.json names and node_modules lacks. Runs before any package is there.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')

export function installMissing() {
  if (isInstalled()) return
  console.log('Installing packages. This happens once and takes a few minutes…')
  const { status } = spawnSync('npm', ['install', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...headersOfNode() },
    shell: process.platform === 'win32',
  })
  if (status !== 0) {
    console.error(`The packages could not be installed. Above stands why; \`npm start\` tries again.
Should it speak of better-sqlite3 or node-gyp: its ready-made file could not be fetched. Check the connection or the
proxy, or install a C++ compiler, make and Python, with which it is built here.`)
    process.exit(1)
  }
}

function isInstalled() {
  try {
    const wanted = packagesIn('package-lock.json')
    const present = packagesIn('node_modules/.package-lock.json')
    return Object.entries(wanted).every(
      ([place, { version, optional }]) => !place || optional || present[place]?.version === version,
    )
  } catch {
    return false
  }
}

function packagesIn(file) {
  return JSON.parse(readFileSync(join(root, file), 'utf8')).packages
}

/** Where no ready-made SQLite can be fetched, it is compiled, and needs nothing from outside with these. */
export function headersOfNode() {
  const home = dirname(dirname(process.execPath))
  return existsSync(join(home, 'include/node/node.h')) ? { npm_config_nodedir: home } : {}
}
