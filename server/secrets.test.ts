/*
 * Checks on real files in a temporary folder that stored secrets can be read after reopening, and
 * only with their own key and name.
 */
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openSecrets } from './secrets'
import { openStore } from './store'

function open(folder: string) {
  const store = openStore(folder)
  // These hooks run in reverse order, so the store is closed before its folder is deleted.
  onTestFinished(() => void store.close())
  return { store, secrets: openSecrets(store, folder) }
}

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'vexora-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

test('a secret outlasts a restart, and the files alone do not tell it', () => {
  const folder = newFolder()
  const { store, secrets } = open(folder)
  secrets.put('model', 'sk-Grüße')
  secrets.put('other', 'sk-2')
  expect(open(folder).secrets.use('model')).toBe('sk-Grüße')
  expect(statSync(join(folder, 'secrets-key')).mode & 0o777).toBe(0o600)
  // Moves what is still in the write-ahead log into the main file; without it the next check could
  // pass merely because the row isn't there yet.
  store.pragma('wal_checkpoint(truncate)')
  expect(readFileSync(join(folder, 'vexora.db')).includes('sk-')).toBe(false)

  expect([secrets.remove('model'), secrets.remove('model')]).toEqual([true, false])
  expect([secrets.has('model'), secrets.use('model'), secrets.has('other')]).toEqual([false, null, true])
})

test('a secret opens neither with another key nor under another name', () => {
  const folder = newFolder()
  const { store, secrets } = open(folder)
  secrets.put('model', 'sk-1')
  store.exec("update secrets set name = 'custom'")
  expect([secrets.has('custom'), secrets.use('custom')]).toEqual([false, null])
  // The first row now has another name, so a fresh one is needed to test the lost key by itself.
  secrets.put('model', 'sk-1')
  rmSync(join(folder, 'secrets-key'))
  expect(open(folder).secrets.use('model')).toBeNull()
})
