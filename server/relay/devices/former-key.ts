import { createHash } from 'node:crypto'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { askerOf } from './asker'
import { openCopies } from './backup'

/** What lies under the key that the devices of one user share. */
const underDigest = ['visits', 'browser_tasks'] as const
/** Of these, each row also belongs to the device that has made it. */
const ofDevice = ['hostedPages', 'approvals'] as const

const isKey = (key: string) => /^[\da-f]{32}$/.test(key)

/**
 * Whoever unpairs a device gets another key. All that lay under the former one goes along: otherwise the device that was shut out
 * would go on in the browser with the user's sign-ins, change their pages, and have keys to the models that nobody else sees.
 * And whoever finds the former code somewhere finds no chats under it.
 */
export const formerKey: Capability = (relay, { store, browser, schedule }) => {
  const copy = openCopies(store)
  const move = store.transaction((former: string, key: string, from: string, to: string, install: string) => {
    for (const table of underDigest)
      store.prepare(`update or replace ${table} set owner = ? where owner = ?`).run(to, from)
    // Who was shut out may have left first, and have taken them along.
    for (const table of ofDevice)
      store
        .prepare(`update ${table} set user = @to where user = @from or install = @install`)
        .run({ install, to, from })
    store.prepare('update chatFolders set install = ?, user = ? where user = ?').run(install, to, from)
    // Those that were made elsewhere rest until their device has the new key as well.
    store
      .prepare(
        `update public_keys set owner = @key, revoked = case when revoked = 1 then 1 when install in ('', @install) then 0 else 2 end
         where owner = @former or (install = @install and install <> '')`,
      )
      .run({ key, former, install })
    copy.take(key, former)
    copy.empty(former)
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
    move.immediate(former, key, from, user, install)
    // Its reminders are told to all devices of the user, and the one that was shut out is none of them.
    schedule.give(install, { install, user })
    return context.json({ ok: true })
  })
}
