// Installs the packages that package-lock.json names and node_modules lacks. Runs before any package is there.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const install = ['install', '--no-audit', '--no-fund', '--loglevel=error']
const addSqlite = ['rebuild', 'better-sqlite3', '--loglevel=error']

export function installMissing() {
  if (!isInstalled()) installBy(install)
  // Tests that were broken off had everything but this.
  if (!hasSqlite()) installBy(addSqlite)
}

/**
 * Where nothing ready-made can be fetched, one core compiles SQLite for most of a minute. Tests begin meanwhile: those that
 * need it wait until the folder SQLITE_COMES is gone (tests/support/sqlite.ts).
 */
export function installForTests() {
  if (!isInstalled()) installBy([...install, '--ignore-scripts'])
  if (hasSqlite()) return
  const comes = mkdtempSync(join(tmpdir(), 'vexora-sqlite-'))
  process.env.SQLITE_COMES = comes
  const end = () => rmSync(comes, { recursive: true, force: true })
  spawn('npm', addSqlite, asHere()).on('error', end).on('close', end)
  process.on('exit', end)
}

function installBy(parameters) {
  console.log('Installing packages. This happens once and takes a few minutes…')
  const { status } = spawnSync('npm', parameters, asHere())
  if (status !== 0) {
    console.error(`The packages could not be installed. Above stands why; \`npm start\` tries again.
Should it speak of better-sqlite3 or node-gyp: its ready-made file could not be fetched. Check the connection or the
proxy, or install a C++ compiler, make and Python, with which it is built here.`)
    process.exit(1)
  }
}

function asHere() {
  return {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...headersOfNode() },
    shell: process.platform === 'win32',
  }
}

function hasSqlite() {
  return existsSync(join(root, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node'))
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
