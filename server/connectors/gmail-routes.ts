/*
 * Serves the chats' mail over four routes: two search and send through `connectors.call`, one
 * tells what the stored grant allows, and one keeps the device's wish about drafts. Each takes the
 * device from `askerOf`, never from the body or the query. That wish is read again by the search,
 * so a change holds from the next request on.
 */
import { listOf, recordOf } from '#rules/record'
import type { MailPermission } from '#rules/wire/service-routes'
import { askerOf } from '../relay/devices/asker'
import type { Capability } from '../relay/ground'
import { readJson } from '../relay/read-json'
import { covers } from './connectors'
import { repairLink } from './proofs'

/** Mail as the chats use it, with any of the accounts that are signed in. */
export const gmailRoutes: Capability = (relay, { connectors }) => {
  relay.post('/api/gmail/search', async (context) => {
    const { q, max, includeDrafts, account, isTemporary } = recordOf(await readJson(context))
    const { install } = askerOf(context)
    const answer = await connectors.call(
      {
        ...{ install, service: 'gmail', op: 'searchMessages', params: { q, per_page: max } },
        more: { includeDrafts: includeDrafts === true || connectors.drafts.of(install) === 'allow' },
        ...named(account),
        isTemporary: isTemporary === true,
      },
      context.req.raw.signal,
    )
    return context.json(answer.ok ? { ok: true, messages: listOf(recordOf(answer.result).messages) } : answer)
  })

  relay.post('/api/gmail/send', async (context) => {
    const { account, threadId, inReplyTo, references, attachments, isTemporary, ...params } = recordOf(
      await readJson(context),
    )
    const { install } = askerOf(context)
    // As they stand in the mail that is answered, these keep the answer in its thread. No model attaches a file by itself.
    const more = { threadId, inReplyTo, references, attachments }
    // What the body holds besides the names taken out above goes on as `params`, while threading
    // and files travel apart in `more`.
    const order = { install, service: 'gmail', op: 'send', params, more, isTemporary: isTemporary === true }
    const answer = await connectors.call({ ...order, ...named(account) })
    // Only a missing scope changes the status. Other failures come with 200 and `ok: false`, so a
    // caller has to read the body.
    if (!answer.ok) return context.json(answer, answer.error === 'scope_missing' ? 403 : 200)
    const sent = recordOf(answer.result)
    return context.json({ ok: true, id: sent.id, threadId: sent.threadId })
  })

  relay.get('/api/gmail/permission', (context) => {
    const { command, account } = context.req.query()
    const isSend = command === 'send'
    // The default grant comes first, so without an account that one is judged. With nothing
    // connected `grant` is undefined, which ends as `not_granted` with level `read`.
    const [grant] = connectors.grants.of(askerOf(context).install, 'gmail', account)
    // Any command but `send` is judged as a search, even a missing one.
    const isGranted = grant && covers(grant, 'gmail', isSend ? 'send' : 'searchMessages', isSend ? 'w' : 'r')
    return context.json({
      ok: true,
      // Of one that has ended nobody knows what it would allow.
      scope_status: grant?.needsReauth ? 'unknown' : isGranted ? 'granted' : 'not_granted',
      scopeLevel: grant?.level ?? 'read',
      email: grant?.email ?? '',
      needs_write: isSend,
      scope_add_url: isGranted ? '' : repairLink('gmail'),
    } satisfies MailPermission)
  })

  relay.post('/api/gmail/permissions', async (context) => {
    const { drafts } = recordOf(await readJson(context))
    const { install } = askerOf(context)
    const isKnown = drafts === 'allow' || drafts === 'ask' || drafts === 'deny'
    if (!install || !isKnown) return context.json({ ok: false, error: 'invalid_request' })
    connectors.drafts.keep(install, drafts)
    return context.json({ ok: true })
  })
}

/**
 * Anything but a filled text leaves the key out altogether, so spreading it adds no `account`.
 */
const named = (account: unknown) => (typeof account === 'string' && account ? { account } : {})
