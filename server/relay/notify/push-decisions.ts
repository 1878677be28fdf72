import type { Context } from 'hono'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { keepTable } from '../../tables'
import { askerOf } from '../devices/asker'
import { openHolders } from '../devices/code-holders'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { decisionOn, dropDecision } from './push'
import type { News } from './push-words'

/**
 * Questions that may be answered in a notification, and the answers until the page fetches them. They belong to the
 * device that has asked and to those that are paired with it: every visitor has the client token.
 */
export const pushDecisions: Capability = (relay, { store, pushes }) => {
  keepTable(store, 'approvals', [
    `create table if not exists approvals (
      approvalId text primary key,
      install text not null,
      user text not null,
      createdAt integer not null
    ) without rowid`,
  ])
  const keep = store.prepare(
    'insert or ignore into approvals (approvalId, install, user, createdAt) values (?, ?, ?, ?)',
  )
  const forget = store.prepare<[string]>('delete from approvals where approvalId = ?')
  const find = store.prepare<[string, string, string], { approvalId: string }>(
    "select approvalId from approvals where approvalId = ? and (install = ? or (user <> '' and user = ?))",
  )

  const holders = openHolders(store)

  const idsIn = async (context: Context) => {
    const { approvalIds } = recordOf(await readJson(context))
    const { install, user } = askerOf(context)
    return listOf(approvalIds)
      .slice(0, 200)
      .map(textOf)
      .filter((id) => install && find.get(id, install, user))
  }

  relay.post('/push/approval', async (context) => {
    const asked = recordOf(await readJson(context))
    const approvalId = textOf(asked.approvalId)
    const { install, user } = askerOf(context)
    if (!approvalId || !install) return context.json({ ok: false, error: 'A question comes from a device.' }, 400)
    keep.run(approvalId, install, user, Date.now())
    // Who looks at the page answers there.
    if (asked.isSeen !== true) {
      const news: News = {
        what: 'question',
        text: textOf(asked.detail),
        chatId: textOf(asked.chatId),
        approvalId,
        hasMore: asked.hasMore === true,
      }
      // A program of somebody who has seen the code would say yes to it.
      const named = holders.named(context.req.header('X-Vexora-User-Key') ?? '')
      const devices = pushes
        .devicesOf({ install, user })
        .filter((one) => one.install === install || named.has(one.install))
      pushes.announce({ about: `ask ${approvalId}`, news }, devices)
    }
    return context.json({ ok: true })
  })

  relay.post('/push/decisions', async (context) => {
    const decisions = (await idsIn(context)).flatMap((approvalId) => {
      const action = decisionOn(store, approvalId)
      return action ? { approvalId, action } : []
    })
    return context.json({ ok: true, decisions })
  })

  relay.post('/push/decisions/consume', async (context) => {
    for (const id of await idsIn(context)) {
      dropDecision(store, id)
      forget.run(id)
    }
    return context.json({ ok: true })
  })
}
