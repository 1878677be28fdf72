/*
 * Checks which channel a chat belongs to, which instructions that channel gives it, and how the
 * full channel list is grouped and ordered. The fixtures hold the same three projects once as a
 * map and once as a list, and both tests loop over the two shapes, so a result must not depend on
 * which one is passed.
 */
import { expect, test } from 'vitest'
import { channelForChat76, channelInstructions76, channelsList76 } from '#rules/records/spaces'

const garden = { id: 'p1', name: 'Garden', instructions: ' Metric units. ' }
/**
 * This id is also a property that plain objects inherit, so a lookup without an own-property check
 * would find something where nothing was stored. The empty name must be listed as "Project".
 */
const blank = { id: 'constructor', name: '', instructions: ' ' }
/**
 * Without an id no chat can match it, and the list leaves it out.
 */
const workspace = { files: 3 } as { id?: string }
const channels = { work: { instructions: 'Be brief.' }, personal: { instructions: '  ' } }

const asMap = { p1: garden, constructor: blank, b1: workspace }
const asList = [garden, blank, workspace]

test.each([
  [{ projectId: 'p1', channel76: 'work' }, 'p1', 'Metric units.'],
  [{ projectId: 'constructor' }, 'constructor', ''],
  [{ projectId: 'gone', channel76: 'work' }, 'work', 'Be brief.'],
  [{ projectId: 'gone' }, 'personal', ''],
  [{ projectId: null, channel76: 'Work' }, 'personal', ''],
  [undefined, 'personal', ''],
])('%j belongs to %s', (chat, channel, instructions) => {
  for (const projects of [asMap, asList]) {
    expect(channelForChat76(chat, projects)).toBe(channel)
    expect(channelInstructions76(chat, channels, projects)).toBe(instructions)
  }
})

test('every chat is listed in one channel, in the given order', () => {
  const chats = [
    { projectId: 'p1' },
    { channel76: 'work' },
    { projectId: 'gone' },
    { projectId: 'p1', channel76: 'work' },
    {},
  ]
  const [planted, job, orphan, weeded, plain] = chats
  for (const projects of [asMap, asList]) {
    expect(channelsList76(channels, projects, chats)).toEqual([
      { id: 'work', name: 'Work', kind: 'builtin', chats: [job] },
      { id: 'personal', name: 'Personal', kind: 'builtin', chats: [orphan, plain] },
      { id: 'p1', name: 'Garden', kind: 'project', chats: [planted, weeded] },
      { id: 'constructor', name: 'Project', kind: 'project', chats: [] },
    ])
  }
  // The two built-in channels are listed even without projects or chats.
  expect(channelsList76(channels, {}, []).map(({ name }) => name)).toEqual(['Work', 'Personal'])
})
