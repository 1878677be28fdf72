/*
 * Turns orders to post, schedule a post, finish a post or write a message on Instagram into calls,
 * and words the answers. `prepare` settles the time, the person and the media in turn, and the
 * first sentence that comes back ends the matter; only then is the profile read for the account id
 * that the sending needs. All steps share `write.values`: `withMedia` fills in `mediaUrl`, which
 * `postOf` reads when the post is sent. A given time swaps the row of this write, so that
 * `publishLater` sends it instead of `publish`.
 */
import { answeredIn, findPerson } from '#connectors/changes/person-meant'
import { findMedia, timeOfPost, withMedia } from '#connectors/changes/photos-and-videos'
import type { Changes, Write, WriteRow } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { connBgSyncAllowed74 } from '#connectors/records'
import { isTemporary } from '#core/temporary'
import { momentOf } from '#core/when'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import type { WallTime } from '#rules/time/calendar'
import { finishPost, type InstagramPost, publishPost } from '#rules/wire/instagram-post'
import { keepReminder } from '#schedule/reminders'
import { forgetReminder } from '#schedule/reminders-here'

/**
 * With the pause of three seconds this limits the waiting to about half a minute, if `looks` grows
 * by one each time.
 */
const mostLooks = 10
const pause = 3000

const postOf = ({ values, op }: Write): InstagramPost => ({
  igUserId: textOf(values.igUserId),
  caption: textOf(values.caption),
  mediaUrl: Array.isArray(values.mediaUrl) ? values.mediaUrl.map(textOf) : textOf(values.mediaUrl),
  isStory: op === 'publishIgStory',
})

/** Long videos take their time. Whoever asks later goes on from there. */
const publish = (write: Write) =>
  publishPost(postOf(write), write.call, async (looks) => {
    await new Promise((goOn) => setTimeout(goOn, pause))
    return looks < mostLooks
  })

/** Instagram keeps nothing for later, so the server publishes it then. */
async function publishLater(write: Write): ReturnType<typeof publish> {
  const { chat, values } = write
  const { caption } = postOf(write)
  const text = caption ? `Post on Instagram: ${cut(caption, 120)}` : 'Post on Instagram'
  // The post is fixed here, with the `igUserId` from `prepare` and the `mediaUrl` from
  // `withMedia`; later changes to the values don't reach it.
  const extra = { chatId: chat.id, service: 'instagram', op: 'publishContainer', post: postOf(write) }
  const rule = { kind: 'once', at: values.wall as WallTime } as const
  const { localId, isOnServer } = await keepReminder({ kind: 'publish', rule, text, chatId: chat.id, extra }, 'publish')
  if (isOnServer) return { ok: true }
  // The reminder has an id here even when the server didn't take it. Left in place, it would stand
  // for a post that is reported as failed.
  forgetReminder(localId)
  return { ok: false, error: 'provider_failed', detail: 'the post could not be scheduled' }
}

const published: Pick<WriteRow, 'proof' | 'done'> = {
  proof: { kind: 'hasField', field: 'id' },
  // `lastContainer` finds the id again by the words "the container is", so this sentence and that
  // pattern must change together.
  done: ({ answer }) =>
    answer.containerId
      ? `Instagram is still preparing the media — the container is ${textOf(answer.containerId)}. Say "finish the Instagram post" and I will publish it when it is ready.`
      : `Done — published to Instagram (post ${textOf(answer.id)}).`,
}

/**
 * Takes the newest match in the chat: "the container is 1789. Say" gives "1789", as the full stop
 * ends the word. Undefined if no message has one.
 */
const lastContainer = ({ chat }: Write) =>
  chat.messages
    .map(({ content }) => /(?:the container is |\(container )(\w+)/i.exec(content ?? '')?.[1])
    .filter(Boolean)
    .at(-1)

/** "At six" is never taken for "now". */
async function findTime(write: Write): Promise<string | undefined> {
  const { values, op, row } = write
  if (!row.takesMedia) return undefined
  const time = await timeOfPost(write, op === 'schedulePost')
  // A string is a question or refusal to pass on; null means that no time was given, so the post
  // goes out at once. `schedulePost` doesn't get null, since it insists on a time.
  if (typeof time === 'string' || !time) return time ?? undefined
  if (isTemporary(write.chat))
    return 'Nothing of a temporary chat is kept, so nothing can go out later from here. Ask me in another chat.'
  if (!connBgSyncAllowed74('instagram'))
    return 'Background sync is turned off for Instagram, so nothing can be posted there later.'
  // `wall` goes into the reminder's rule, `postAt` tells `withMedia` how long to keep the file,
  // and `when` is what people read.
  Object.assign(values, { when: momentOf(time.at), postAt: time.at, wall: time.wall })
  // A new object for this write alone: the shared table in `rows` stays as it is. The proof
  // changes too, because `publishLater` returns no `id`.
  write.row = {
    ...row,
    name: op === 'publishIgStory' ? 'Publish a story later' : 'Publish a post later',
    proof: { kind: 'said' },
    send: publishLater,
    done: () => `Done — scheduled on Instagram, ${values.when}. I tell you here when it is out.`,
  }
  return undefined
}

const post = { ...published, leg: 'createContainer', needs: [], takesMedia: true, send: publish } as const

export const instagram: Changes = {
  rows: {
    publishIgPost: { ...post, name: 'Publish a post' },
    publishIgStory: { ...post, name: 'Publish a story' },
    schedulePost: { ...post, name: 'Publish a post later', needs: ['when'] },
    finishIgPublish: {
      ...published,
      name: 'Finish a post',
      leg: 'publishContainer',
      needs: ['containerId'],
      send: ({ values, call }) => finishPost(values.igUserId, values.containerId, call),
    },
    sendDm: {
      name: 'Send an Instagram message',
      needs: ['recipientId', 'text'],
      proof: { kind: 'hasField', field: 'message_id' },
      done: ({ values }) => `Done — Instagram message sent to ${values.person ?? 'that person'}.`,
    },
    updateMedia: { name: 'Change post settings', proof: { kind: 'result', field: 'success' } },
  },
  async prepare(write) {
    const most = write.op === 'publishIgStory' ? 1 : 10
    // The order matters: `??` goes on only after undefined, so nobody is asked for a photo before
    // the time is settled. Each check passes over operations that aren't its own.
    const trouble = (await findTime(write)) ?? (await findPerson(write)) ?? findMedia(write, most)
    if (trouble) return trouble
    const { ok, result, error, detail } = await write.read('getProfile')
    if (!ok) return failureIn(write.words, error, detail)
    const { user_id, id, username } = recordOf(result)
    // An id that was given wins; an empty one counts as missing.
    if (write.op === 'finishIgPublish') write.values.containerId ||= lastContainer(write)
    Object.assign(write.values, { igUserId: textOf(user_id ?? id), account: username })
    return undefined
  },
  // Instagram takes no files here.
  aside: (write) =>
    [answeredIn(write), write.op === 'sendDm' && write.files.length > 0 && write.words('write.textAlone')]
      .filter(Boolean)
      .join('\n\n'),
  beforeSending: withMedia,
  target: ({ values }) =>
    [values.person, 'Instagram', values.account, values.postAt && values.when].filter(Boolean).join(' · '),
  place: ({ answer, values }) => ({ mediaId: answer.id ?? values.mediaId }),
  // The recipient's id is left out only where a name stands for it.
  unsaid: ({ values }) => ['igUserId', 'mediaType', ...(values.person ? ['recipientId'] : [])],
}
