import { createHash } from 'node:crypto'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { askerOf } from './asker'

/** What lies under the key that the devices of one user share, by its table and column. */
const underDigest = [
  ['hostedPages', 'user'],
  ['approvals', 'user'],
  ['visits', 'owner'],
  ['browser_tasks', 'owner'],
] as const

const isKey = (key: string) => /^[\da-f]{32}$/.test(key)

/**
 * Whoever unpairs a device gets another key. All that lay under the former one goes along: otherwise the device that was shut out
 * would go on in the browser with the user's sign-ins, change their pages, and have keys to the models that nobody else sees.
 */
export const formerKey: Capability = (relay, { store, browser, schedule }) => {
  const move = store.transaction((former: string, key: string, from: string, to: string) => {
    for (const [table, column] of underDigest)
      store.prepare(`update or replace ${table} set ${column} = ? where ${column} = ?`).run(to, from)
    store.prepare('update public_keys set owner = ? where owner = ?').run(key, former)
  })

  relay.post('/former-key', async (context) => {
    const former = textOf(recordOf(await readJson(context)).former)
    const key = context.req.header('X-Vexora-User-Key') ?? ''
    const { install, user } = askerOf(context)
    if (!install || !isKey(key) || !isKey(former) || key === former) {
      return context.json({ ok: false, error: 'A device that has another key now sends its former one.' }, 400)
    }
    const from = createHash('sha256').update(former).digest('hex')
    await browser.giveProfiles(from, user)
    move.immediate(former, key, from, user)
    // Its reminders are told to all devices of the user, and the one that was shut out is none of them.
    schedule.give(install, { install, user })
    return context.json({ ok: true })
  })
}
