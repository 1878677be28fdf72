/*
 * Lists the social profiles and the posts of a Hootsuite account. Posts are asked for by state and
 * within a window of at most 28 days, which is worked out from whichever of the two ends is given.
 */
import type { hootsuite as leg } from '#connectors/operations/hootsuite'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'
import { listed } from '../entries'
import { asSignedIn } from '../named'
import { at, type Service } from '../service'
import { atMost } from '../values'

/** More isn't told at once. */
const longestSpan = 28 * DAY_MS

export const hootsuite: Service<typeof leg> = {
  base: 'https://platform.hootsuite.com',
  headers: asSignedIn,
  ops: {
    async listSocialProfiles(api) {
      const { data } = recordOf(await api.get(at`/v1/socialProfiles`))
      return listed(data, ({ type, username, socialNetworkUsername, socialProfileName }) => ({
        name: socialNetworkUsername || username || socialProfileName,
        subject: type,
      }))
    },
    async listMessages(api, { state: asked, socialProfileIds, from, to, limit }) {
      const state = asked || 'SCHEDULED'
      // Posts that are over lie in the past, so their window ends now. For the other states it
      // starts now.
      const isOver = state === 'SENT' || state === 'FAILED'
      const until = to ? Date.parse(textOf(to)) : undefined
      // Without dates, scheduled posts give now + 28 - 28 days, which is now, and sent ones give
      // 28 days ago. With `to` alone the window starts 28 days before it.
      const first = from ? Date.parse(textOf(from)) : (until ?? Date.now() + (isOver ? 0 : longestSpan)) - longestSpan
      // A longer span loses its end, not its start: from 2027-01-01 to 2027-06-01 stops at
      // 2027-01-29.
      const last = Math.min(until ?? Number.POSITIVE_INFINITY, first + longestSpan)
      const { data } = recordOf(
        await api.get(at`/v1/messages`, {
          ...{ state, startTime: new Date(first).toISOString(), endTime: new Date(last).toISOString() },
          ...{ socialProfileIds, limit: atMost(limit) },
        }),
      )
      // "2027-01-02T09:00:00Z" becomes "2027-01-02 09:00", the time being left in the zone that
      // Hootsuite gave. Posts without a planned time show when they were created.
      return listed(data, ({ text, message, scheduledSendTime, createdAt, state }) => ({
        title: text || message || '(no text)',
        subject: textOf(scheduledSendTime || createdAt)
          .slice(0, 16)
          .replace('T', ' '),
        summary: textOf(state).toLowerCase(),
      }))
    },
  },
}
