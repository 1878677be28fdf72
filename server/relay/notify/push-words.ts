import { asDrawn, asSeen, cut, oneLine } from '#rules/text'
import { serverSays } from '../../says'
import type { Notification } from './push'

/** What a device is told of. Its language is the one that its browser speaks. */
export interface News {
  what: 'reminder' | 'routine' | 'watched' | 'success' | 'failure' | 'empty' | 'question'
  /** In the words of the user, or of a model that has answered them. */
  text: string
  chatId?: string
  approvalId?: string
  /** What it is about is seen in its chat alone. */
  hasMore?: boolean
  /** Out of a backup that may be somebody else's: such a reminder comes in the app's own voice. */
  isOfFile?: boolean
}

/** A push may hold four thousand bytes, and a sign takes up to three of them. */
const longestText = 600
/** Many a phone shows no more than that, and nobody is to allow what they can't read. The chat has all of it. */
const longestAllowed = 300

export function notificationFor(
  { what, text: written, chatId = '', approvalId, hasMore = false, isOfFile }: News,
  language: string,
): Notification {
  const say = serverSays(language)
  // A page may have named its button so that a phone shows another sum, or nothing but room.
  const text = oneLine(asSeen(asDrawn(written)))
  return {
    title: isOfFile ? `${say(`push.${what}`)} · ${say('push.ofFile')}` : say(`push.${what}`),
    body: withPlace(text),
    url: chatId ? `#chat=${encodeURIComponent(chatId)}` : '',
    kind: what === 'question' ? 'approval' : what,
    ...(approvalId && {
      approvalId,
      actions: [
        ...(text.length <= longestAllowed && !hasMore ? [{ action: 'allow', title: say('push.allow') }] : []),
        { action: 'deny', title: say('push.deny') },
      ],
    }),
  }
}

/** “… (from the mail of eve@zorg.example)”: whose word it is stands at its end, however long the rest is. */
function withPlace(text: string): string {
  const [place = ''] = /\s\([^()]{2,120}\)$/.exec(text) ?? []
  return cut(text.slice(0, text.length - place.length), longestText - place.length) + place
}
