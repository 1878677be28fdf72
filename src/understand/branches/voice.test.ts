import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { Asked } from '#talk/given-to-branches'
import { tendPodcast } from '#understand/branches/voice'
import { podcastCreateEpisodeArgs117, podcastCreateSeriesArgs117 } from '#voice/podcast/write-episode'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let chat: Chat
beforeEach(() => {
  freshState()
  openPage()
  chat = newChat('A', { id: 'a' })
  state.chats.a = chat
})

/** Written in this order, though the series were made in another. */
function write(): string[] {
  for (const title of ['Bees', 'Cars']) podcastCreateSeriesArgs117(title)
  return [
    ['Cars', 'Engines'],
    ['Bees', 'Honey'],
  ].map(([seriesTitle = '', title = ''], at) => {
    const made = podcastCreateEpisodeArgs117({ seriesTitle, title, script: `${title} in short.`, voice: 'vexo' })
    if (!made.ok) throw new Error(made.error)
    made.episode.createdAt = at + 1
    made.episode.audioBytes = 1
    return made.episode.episode_id
  })
}

test.each([
  ['the newest, whichever series it is in', {}, -1, 'Honey'],
  ['that of the last answer', {}, 0, 'Engines'],
  ['that of the series that was named', { series: 'cars' }, 1, 'Engines'],
])('"play it" means %s', async (_, named, answered, wanted) => {
  const ids = write()
  if (answered >= 0) chat.messages = [{ role: 'assistant', content: 'Ready.', ts: 1, episode117: ids[answered]! }]
  const understanding = { intent: 'chat', podcast117: { action: 'play', ...named } }
  await tendPodcast({ chat, text: 'play it', said: 'play it', files: [], understanding } as unknown as Asked)
  expect(chat.messages.at(-1)?.content).toContain(wanted)
})
