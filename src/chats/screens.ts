/*
 * Adds two settings rows, one for work and one for personal chats, each showing its number of
 * chats and opening its sheet when pressed.
 */
import type { ChannelId } from '#core/records'
import { state } from '#core/state'
import { isWide } from '#kit/media'
import { addSettings } from '#kit/settings-table'

const screen = () => import('#chats/channel-screen')
const chatsIn = (id: ChannelId) =>
  String(Object.values(state.chats).filter(({ channel76 }) => (channel76 === 'work') === (id === 'work')).length)

addSettings(
  ...(['work', 'personal'] as const).map((id, place) => ({
    id: `${id}Row`,
    title: id === 'work' ? 'Work' : 'Personal',
    about: 'How Vexora answers there',
    icon: 'channel' as const,
    group: 'assistant' as const,
    place,
    // Any chat not marked as work counts as personal.
    value: () => chatsIn(id),
    valueId: `${id}Val`,
    words: 'customize instructions persona tone style members',
    isShown: () => !isWide(),
    leads: true as const,
    // The screen's module is loaded only at the press.
    press: async () => (await screen()).openChannelSheet76(id),
  })),
)
