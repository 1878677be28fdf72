/*
 * Manages the meetings of the signed-in Zoom user and lists their recordings. Tokens come from
 * zoom.us by way of exchange, while the operations use the API's own host. What is asked for a
 * meeting goes out through fieldsOf, and a single meeting comes back through whole, so reading,
 * creating and updating answer alike.
 */
import type { zoom as leg } from '#connectors/operations/zoom'
import { asNumber, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { asSignedIn } from '../named'
import { afterChange, at, type Parameters, Refused, type Service } from '../service'
import { answerIn, filled, rowsOf } from '../values'

export const zoom: Service<typeof leg> = {
  base: 'https://api.zoom.us/v2',
  hosts: ['zoom.us'],
  headers: asSignedIn,
  async exchange(ask) {
    const { clientId, clientSecret, accountId: account_id } = ask.credential.extras
    // The account id goes into the query of the token request, so its absence is told by name
    // before anything is sent.
    if (!account_id) throw new Refused('invalid_request', { missing: 'accountId' })
    const answer = await ask.send(at`/oauth/token`, {
      method: 'POST',
      base: 'https://zoom.us',
      query: { grant_type: 'account_credentials', account_id },
      headers: { Authorization: `Basic ${Buffer.from(`${clientId}:${clientSecret}`).toString('base64')}` },
    })
    const { access_token: token } = recordOf(answerIn(answer))
    if (typeof token !== 'string') throw new Refused('token_invalid')
    return token
  },
  ops: {
    async listMeetings(api, { type }) {
      const { meetings } = recordOf(await api.get(at`/users/me/meetings`, { type: type || 'upcoming', page_size: 30 }))
      return listed(meetings, ({ topic, start_time: start }) => ({ title: topic, summary: timeOf(start) }))
    },
    getMeeting: async (api, { id }) => whole(await api.get(at`/meetings/${numberIn(id)}`)),
    async listRecordings(api, { from, to }) {
      const { meetings } = recordOf(await api.get(at`/users/me/recordings`, { from, to, page_size: 30 }))
      return listed(meetings, ({ topic, start_time: start, share_url: url }) => ({
        title: topic,
        name: timeOf(start),
        summary: url,
      }))
    },
    createMeeting: async (api, asked) => whole(await api.post(at`/users/me/meetings`, fieldsOf(asked))),
    async updateMeeting(api, { id, ...asked }) {
      const path = at`/meetings/${numberIn(id)}`
      // The answer to the change isn't used; the meeting is read again from the same path, so the
      // result shows it as Zoom now has it.
      await api.patch(path, fieldsOf(asked))
      return whole(await afterChange(api.get(path)))
    },
    async deleteMeeting(api, { id }) {
      await api.delete(at`/meetings/${numberIn(id)}`)
      return { deleted: id }
    },
  },
}

/** People copy it with blanks, or out of a link. */
function numberIn(given: unknown): string {
  const text = textOf(given)
  // "852 1234 5678" and a link containing "/j/85212345678?pwd=x" both give "85212345678". The link
  // is tried first, since its other digits don't belong to the number.
  return /\/j\/(\d+)/.exec(text)?.[1] ?? text.replace(/\s/g, '')
}

/** A time without a zone is that of the account, which may be another one than the user's. */
function fieldsOf({ title: topic, startTime: start_time, duration, text: agenda, timezone }: Parameters): object {
  // A timezone is sent only along with a start time. An update of the title alone therefore
  // carries neither type nor zone.
  return filled({
    topic,
    start_time,
    ...(start_time ? { type: 2, timezone } : {}),
    duration: asNumber(duration),
    agenda,
  })
}

/**
 * "2026-05-01T09:30:00Z" becomes "2026-05-01 09:30": seconds and zone mark are cut off, nothing is
 * converted.
 */
const timeOf = (start: unknown) => textOf(start).slice(0, 16).replace('T', ' ')

function whole(found: unknown): object {
  const { id, topic, start_time: start, timezone, duration, agenda, join_url: url, occurrences } = recordOf(found)
  // A meeting without a start of its own shows that of the first occurrence listed, if there is
  // one.
  const next = start || rowsOf(occurrences)[0]?.start_time
  // In UTC, whatever the zone beside it says.
  return filled({ title: topic, start: next, timezone, duration, agenda, url, id })
}
