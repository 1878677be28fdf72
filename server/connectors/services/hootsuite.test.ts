/*
 * Checks which stretch of time is asked of Hootsuite for a listing of posts, and how a post then
 * reads as text. Each case pairs parameters with the part of the query that they must lead to.
 */
import { expect, test } from 'vitest'
import { formatResult115 } from '#connectors/result-for-people'
import { tried } from '../tried.fixture'

test.each([
  [{}, { state: 'SCHEDULED' }],
  [
    { state: 'sent', socialProfileIds: '1, 2' },
    { state: 'SENT', socialProfileIds: '1,2' },
  ],
  [{ from: '2027-01-01', to: '2027-06-01' }, { startTime: '2027-01-01T00:00:00.000Z' }],
])('Hootsuite tells of posts within four weeks: %j', async (params, wanted) => {
  // The same post is answered in all cases, so the line of text stays the same whatever was asked.
  const post = { id: 'm1', text: 'Cakes', scheduledSendTime: '2027-01-02T09:00:00Z', state: 'SCHEDULED' }
  const { result, asked } = await tried('hootsuite.listMessages', params, { 'GET /v1/messages': { data: [post] } })
  expect(formatResult115('hootsuite', 'listMessages', result)).toBe('• Cakes — 2027-01-02 09:00 — scheduled — ID m1')
  const { query } = asked[0]!
  expect(query).toMatchObject(wanted)
  const [start, end] = [query.startTime, query.endTime].map((time) => Date.parse(time!))
  // The third case asks for five months and still gets 28 days, counted from its start.
  expect((end! - start!) / 86_400_000).toBe(28)
})
