/*
 * Turns what is said about the Feed into a feed_action intent. A way and a subject are first
 * settled from loose arguments, the short predicates judge that pair, and the last step picks the
 * action: a subject becomes a new brief, otherwise it is stop, start, show or regenerate.
 */
import { lastSaid } from '#chats/messages/latest-answer'
import { says } from '#wishes/said'
import type { Wish } from '#wishes/wish'

export const feed: Wish = {
  name: 'feed',
  brief: '',
  told: { way: 'show, renew, stop or start the Feed of short notes', about: 'what it is to cover, if that is said' },
  settles({ way = '', about = '' }) {
    const [named] = /^\s*(?:show|renew|stop|start)\s*$/i.exec(way) ?? []
    // Many a model leaves out the way: "gardening and chess".
    const brief = about || (named ? '' : way)
    // "gardening and chess" as the way gives start with that as the subject, " Stop " gives stop
    // without one, and nothing at all gives show.
    return { way: named?.trim().toLowerCase() ?? (brief ? 'start' : 'show'), about: brief }
  },
  reads: ({ way, about }) => way === 'show' && !about,
  isHarmless: ({ way, about }) => way === 'renew' && !about,
  ends: ({ way }) => (way === 'stop' ? { by: ['stop', 'finish'] } : undefined),
  offer: ({ way }) => (way === 'stop' ? 'Stop the Feed' : 'Start the Feed'),
  signs: ['feed'],
  sure: [
    'finish/stop feed',
    'feed finish',
    'start feed again?',
    'feed again? start',
    'show feed',
    'feed',
    'stop',
    'stop it',
  ],
  // Without the word feed, "stop it" holds only when the last thing said in the chat was of the
  // Feed.
  isSure: ({ feed, finish, stop, start, show }, clause, chat) =>
    feed ? Boolean(finish ?? stop ?? start ?? show) || says(clause, 'own') : lastSaid(chat)?.ofFeed === true,
  needsNoOrder: ({ finish, stop, start }) => (finish ?? stop ?? start) === undefined,
  order({ finish, stop, start, way = '', about }, clause) {
    // "No more chess in my Feed" is to be read as it was said: "chess" alone would bring more of it.
    const brief = about && way === 'stop' ? clause : about
    if (brief) return { intent: 'feed_action', feed104: { action: 'brief', brief } }
    const action = (finish ?? stop) || way === 'stop' ? 'stop' : start || way === 'start' ? 'start' : 'show'
    return { intent: 'feed_action', feed104: { action: way === 'renew' ? 'regenerate' : action } }
  },
}
