import { createHash } from 'node:crypto'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { openDisputes } from '../../disputes'
import { keepTable } from '../../tables'
import { openVaultOwners } from '../../vault-owners'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { askerOf } from './asker'
import { openCopies } from './backup'
import { keepLeavers } from './left-keys'

/** What lies under the key that the devices of one user share. */
const underDigest = ['visits', 'browser_tasks'] as const

type Sharer = ReturnType<typeof askerOf>

const isKey = (key: string) => /^[\da-f]{32}$/.test(key)

/**
 * Whoever unpairs a device gets another key. All that lay under the former one goes along: otherwise the device that was shut out
 * would go on in the browser with the user's sign-ins, change their pages, and have keys to the models that nobody else sees. What it
 * has itself, such as a mailbox, saved logins or a podcast, is laid aside until it has the new key. And whoever finds the former code
 * somewhere finds no chats under it.
 *
 * A thief may leave first, and take all of it along. So where a second one leaves as well, what either had rests, with the browser's sign-ins and the
 * pages, until one of them knows an old password of theirs, or both are paired again: many a user makes a new code on each device. Only a browser on
 * this very machine is surely the user's, and gets all of it at once. Who had no part in the former key when it was first left has found the code since,
 * and takes nothing from anybody.
 */
export const formerKey: Capability = (relay, { store, secrets, browser, schedule, connectors }) => {
  keepTable(store, 'sharers', [
    `create table sharers (install text primary key, user text not null) without rowid;
    insert or ignore into sharers select install, user from tasks where user <> ''`,
  ])
  keepLeavers(store)
  // By any number of further codes, a thief could lead away what lay under the one that they have shared.
  keepTable(store, 'handedOn', ['create table handedOn (former text primary key, user text not null) without rowid'])
  const known = store.prepare<[string], string>('select user from sharers where install = ?').pluck()
  const share = store.prepare('insert or replace into sharers (install, user) values (@install, @user)')
  /** Whoever leaves first notes who else had it. They have no new key yet. */
  const close = store.prepare(
    `insert into leavers (former, install, user)
     select @from, install, '' from (select install from sharers where user = @from union select @install)
     where not exists (select 1 from leavers where former = @from)`,
  )
  const leave = store.prepare("update leavers set user = @to where former = @from and install = @install and user = ''")
  const here = '(select install from browsers)'
  const mayLose = `(install not in ${here} or @install in ${here})`
  /** Who had the former key, and hasn't the new one. */
  const others = () =>
    store.prepare<[object], { install: string; user: string; hasLeft: number }>(
      `select install, user, 1 as hasLeft from leavers
       where former = @from and user not in ('', @to) and install <> @install and ${mayLose}
       union select install, user, 0 from sharers where user = @from and install <> @install and ${mayLose}`,
    )
  /** Who has what lay under a former key. */
  const holder = store.prepare<[string], string>('select user from handedOn where former = ?').pluck()
  const handOn = (from: string, to: string): [from: string, to: string] => {
    store.prepare('update handedOn set user = ? where user = ?').run(to, from)
    store.prepare('insert or replace into handedOn (former, user) values (?, ?)').run(from, to)
    return [from, to]
  }
  const isUserHere = (user: string) =>
    store.prepare(`select 1 from sharers where user = ? and install in ${here}`).get(user) !== undefined
  const vaults = openVaultOwners(store)
  const disputes = openDisputes(store)
  /** Its name is known to nobody who hasn't the key. */
  const asideOf = ({ install, user }: Sharer) => createHash('sha256').update(`aside\n${install}\n${user}`).digest('hex')
  const sharedAside = (user: string) => asideOf({ install: '', user })
  const hand = (from: string, to: string) => {
    connectors.grants.give(from, to)
    store.prepare('update podcasts set install = ? where install = ?').run(to, from)
  }
  /** What lies aside for a device is its own again. */
  const giveBack = (aside: string, install: string) => {
    hand(aside, install)
    vaults.give(aside, install)
  }
  const copy = openCopies(store)
  /** From whom to whom the browser's sign-ins go, if they do. Whoever could say so once more would take what came there since. */
  const move = store.transaction((former: string, key: string, from: string, to: string, install: string) => {
    close.run({ from, install })
    if (leave.run({ install, from, to }).changes === 0) return null
    for (const table of underDigest)
      store.prepare(`update or replace ${table} set owner = ? where owner = ?`).run(to, from)
    const moved = { install, from, to }
    // What is open is answered on the page: its notification may stand on the device that is shut out.
    store
      .prepare('delete from notifications where approvalId in (select approvalId from approvals where user = ?)')
      .run(from)
    store.prepare('update approvals set user = @to where user = @from or install = @install').run(moved)
    store
      .prepare("update hostedPages set taken = @from where user = @from and install <> @install and taken = ''")
      .run(moved)
    // What comes on the user's other devices is told there alone until they have the new key.
    for (const table of ['tasks', 'subscriptions'])
      store.prepare(`update ${table} set user = '' where user = ?`).run(from)
    // What another device has taken along stays with that one.
    store
      .prepare("update hostedPages set user = @to where user = @from or (install = @install and taken = '')")
      .run(moved)
    store.prepare('update chatFolders set install = ?, user = ? where user = ?').run(install, to, from)
    // Those that were made elsewhere rest until their device has the new key as well.
    store
      .prepare(
        `update public_keys set owner = @key, revoked = case when revoked = 1 then 1 when install in ('', @install) then 0 else 2 end
         where owner = @former or (install = @install and owner = @key)`,
      )
      .run({ key, former, install })
    copy.take(key, former)
    copy.empty(former)
    const all = others().all(moved)
    const rival = holder.get(from) ?? all.find(({ hasLeft }) => hasLeft)?.user
    const [isOwn, isTheirs] = [isUserHere(to), rival !== undefined && isUserHere(rival)]
    const shared = isOwn && !isTheirs ? to : sharedAside(from)
    for (const { install: other, user, hasLeft } of all) {
      if (hasLeft && isTheirs && !isOwn) continue
      const aside = asideOf({ install: other, user: to })
      hand(other, aside)
      vaults.layAside(other, aside, secrets)
      if (!hasLeft || shared === to) continue
      disputes.begin(other, { aside, shared, rival: install })
      disputes.begin(install, { aside: asideOf({ install, user }), shared, rival: other })
    }
    share.run({ install, user: to })
    if (!rival) return handOn(from, to)
    if (rival === shared || (isTheirs && !isOwn)) return null
    store
      .prepare('update hostedPages set user = ?, taken = ? where install = ? and user = ? and taken = ?')
      .run(shared, shared === to ? '' : 'rests', install, rival, from)
    return handOn(rival, shared)
  })

  /** Whoever types in the code of another device has nobody left who shares the former key, unless others had it as well. */
  const join = store.transaction((former: string, key: string, from: string, to: string, install: string) => {
    const isShared = store.prepare('select 1 from sharers where user = ? and install <> ?').get(from, install)
    // What lies under one that was left by now is from whoever was shut out.
    if (isShared || store.prepare('select 1 from leavers where former = ?').get(from)) return false
    for (const table of underDigest)
      store.prepare(`update or ignore ${table} set owner = ? where owner = ?`).run(to, from)
    for (const table of ['approvals', 'hostedPages', 'chatFolders'])
      store.prepare(`update or ignore ${table} set user = ? where user = ?`).run(to, from)
    store.prepare('update public_keys set owner = ? where owner = ?').run(key, former)
    handOn(from, to)
    return true
  })

  relay.use(async (context, next) => {
    const asker = askerOf(context)
    if (!asker.install || !asker.user) return next()
    const before = known.get(asker.install)
    if (before !== asker.user) {
      share.run(asker)
      giveBack(asideOf(asker), asker.install)
      if (before) disputes.unite()
    }
    for (const { aside, shared } of disputes.take(asker.install)) {
      giveBack(aside, asker.install)
      store
        .prepare(
          `update hostedPages set user = @user, taken = case install when @install then '' else 'given' end
           where user = @shared`,
        )
        .run({ ...asker, shared })
      await browser.giveProfiles(...handOn(shared, asker.user))
    }
    return next()
  })

  relay.post('/former-key', async (context) => {
    const body = recordOf(await readJson(context))
    const former = textOf(body.former)
    const key = context.req.header('X-Vexora-User-Key') ?? ''
    const { install, user } = askerOf(context)
    if (!install || !isKey(key) || !isKey(former) || key === former) {
      return context.json({ ok: false, error: 'A device that has another key now sends its former one.' }, 400)
    }
    const from = createHash('sha256').update(former).digest('hex')
    if (body.joins === true) {
      if (join.immediate(former, key, from, user, install)) await browser.giveProfiles(from, user, true)
      return context.json({ ok: true })
    }
    const profiles = move.immediate(former, key, from, user, install)
    if (profiles) await browser.giveProfiles(...profiles)
    // Its reminders are told to all devices of the user, and the one that was shut out is none of them.
    schedule.give(install, { install, user })
    return context.json({ ok: true })
  })
}
