/*
 * Prepares and sends changes to Facebook Pages and Messenger, and triggers events at IFTTT. For
 * Facebook, an order may change its kind on the way: a media file or a time swaps `write.row`, and
 * often `write.op`, so later steps have to read them afresh. After that the person, the Page and
 * the media are looked up and put into `write.values`, from which the sending and the texts are
 * made. Some changes take two calls, where the second needs the id that the first returns.
 */
import type { ConnectorAnswer } from '#connectors/ask-service'
import { answeredIn, findPerson } from '#connectors/changes/person-meant'
import { findMedia, isVideoFile, mediaIn, timeOfPost, withMedia } from '#connectors/changes/photos-and-videos'
import type { Changes, Write, WriteRow } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { isCalled } from '#connectors/changes/thing-meant'
import { momentOf } from '#core/when'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { isVideoAddress } from '#rules/wire/instagram-post'

const hasId = { kind: 'hasField', field: 'id' } as const
const succeeded = { kind: 'result', field: 'success' } as const

/** The Page that is named, or the only one. A name is never guessed. */
async function findPage(write: Write): Promise<string | undefined> {
  const { values, read, op } = write
  const named = textOf(values.pageId ?? values.page).trim()
  // Digits alone are taken for an id and not looked up. Operations without "Page" in their name,
  // such as comments and Messenger, skip the search.
  if (/^\d+$/.test(named) || !op.includes('Page')) return undefined
  const { ok, result, error, detail } = await read('listPages')
  if (!ok) return failureIn(write.words, error, detail)
  const pages = listOf(recordOf(result).data)
    .map(recordOf)
    .map(({ id, name }) => ({ id: textOf(id), name: textOf(name) }))
  const [page, ...others] = named ? pages.filter((one) => isCalled(one, named)) : pages
  // With no name given, all Pages are candidates: a single one is taken, and with two the user is
  // asked. The same question comes where a name fits none of them or several.
  if (!page || others.length > 0) {
    const names = pages.map(({ name }) => name).join(', ')
    return pages.length > 0
      ? `Which Page do you mean? You manage ${names}.`
      : 'You manage no Facebook Page that I can see.'
  }
  values.pageId = page.id
  values.pageName = page.name
  return undefined
}

/**
 * These may turn into one another by what is attached, and may be given a time. A Reel is not
 * among them, so a video leaves it a Reel.
 */
const postsOfPage = ['publishPagePost', 'schedulePagePost', 'publishPagePhoto', 'publishPageVideo']

/** A text with a photo beside it is a photo with words: sent as a text alone, it would leave the photo out without a word. */
function takeMedia(write: Write): void {
  const { values, op } = write
  if (op === 'sendMessenger' || op === 'sendMessengerAttach') {
    values.mediaUrl ??= values.attachmentUrl
    // Words alone stay a plain message. With a file or an address the order goes on as one with an
    // attachment, whose row sends both.
    if (!values.mediaUrl && !write.files.some(({ file }) => file) && op === 'sendMessenger') return
    write.op = 'sendMessengerAttach'
    write.row = facebook.rows.sendMessengerAttach!
    return
  }
  const [file] = mediaIn(write)
  const isStory = op.endsWith('Story')
  if ((isStory || postsOfPage.includes(op)) && (file || values.mediaUrl)) {
    // A file at hand decides the kind. The address is looked at only where there is none.
    const isVideo = file ? isVideoFile(file) : isVideoAddress(textOf(values.mediaUrl))
    // "publishPagePost" with a picture becomes "publishPagePhoto", and "publishPagePhotoStory"
    // with a video becomes "publishPageVideoStory". Each name that can come out must be a key of
    // `facebook.rows`.
    write.op = `publishPage${isVideo ? 'Video' : 'Photo'}${isStory ? 'Story' : ''}`
    write.row = facebook.rows[write.op]!
  }
  // The row is read after the swap above: what began as a text post now sends its words as
  // `caption`. A caption that is already there stays.
  if (write.row.takesMedia) values.caption ||= textOf(values.message ?? values.text)
}

/** Facebook keeps a text or a photo until its hour. */
async function findTime(write: Write, isLater: boolean): Promise<string | undefined> {
  const { values, row, op } = write
  if (!postsOfPage.includes(op) && !row.takesMedia) return undefined
  const time = await timeOfPost(write, isLater)
  if (typeof time === 'string' || !time) return time ?? undefined
  // A video, a Reel, a story or a Messenger file with a time ends here. A photo passes, because it
  // can be uploaded unseen and attached to a scheduled post.
  if (row.takesMedia && op !== 'publishPagePhoto')
    return 'I can only keep a text or a photo for a Facebook Page until its time, so nothing was posted. Ask me again when it is to go out.'
  const { schedulePagePost } = facebook.rows
  // The scheduled photo borrows proof and wording from the scheduled post, but sends by `later`
  // and needs no message, as a photo may go without words. `op` stays "publishPagePhoto" here,
  // while a text post changes both.
  if (row.takesMedia) write.row = { ...schedulePagePost!, name: 'Schedule a Page photo', needs: ['pageId'], ...later }
  else Object.assign(write, { op: 'schedulePagePost', row: schedulePagePost })
  // The same moment is kept twice: in ISO form for the call, and in words for what the user reads.
  values.scheduledPublishTime = new Date(time.at).toISOString()
  values.dueAt = momentOf(time.at)
  return undefined
}

/** A photo that nobody sees yet, by its id. */
async function hiddenPhoto({ values, call }: Write): Promise<ConnectorAnswer> {
  const { pageId, mediaUrl, caption } = values
  return withId(await call('publishPagePhoto', { pageId, mediaUrl, caption, published: false }), 'photo')
}

/**
 * An answer that is fine but brings no id is turned into a failure, so that no second call goes
 * out with an undefined id. One that has failed already passes unchanged.
 */
function withId(answer: ConnectorAnswer, what: string): ConnectorAnswer {
  const isNamed = textOf(recordOf(answer.result).id) !== ''
  const detail = `Facebook did not return a ${what} id.`
  return !answer.ok || isNamed ? answer : { ok: false, error: 'provider_failed', detail }
}

const idIn = ({ result }: ConnectorAnswer) => recordOf(result).id

/**
 * The photo goes first, because the post names it by id, as in `[{"media_fbid":"123"}]`. If the
 * photo fails, its answer is returned and no post is scheduled.
 */
const later: Pick<WriteRow, 'takesMedia' | 'send'> = {
  takesMedia: true,
  async send(write) {
    const { pageId, caption: message, scheduledPublishTime } = write.values
    const photo = await hiddenPhoto(write)
    const attachedMedia = JSON.stringify([{ media_fbid: idIn(photo) }])
    return photo.ok ? write.call('schedulePagePost', { pageId, message, scheduledPublishTime, attachedMedia }) : photo
  },
}

/**
 * The name is there where findPage has looked the Page up. For a Page given by number, the number
 * is shown.
 */
const onPage = (write: Write) => textOf(write.values.pageName ?? write.values.pageId)
const sent = (write: Write) => `Done — message sent to ${write.values.person ?? 'that person'} on ${onPage(write)}.`
/** As Messenger calls it. */
const kindOf = ({ type }: File) => ['image', 'video', 'audio'].find((kind) => type.startsWith(`${kind}/`)) ?? 'file'
const posted = (write: Write) => `Done — posted to the Page "${onPage(write)}".`

export const facebook: Changes = {
  rows: {
    publishPagePost: { name: 'Publish a Page post', needs: ['pageId', 'message'], proof: hasId, done: posted },
    schedulePagePost: {
      name: 'Schedule a Page post',
      needs: ['pageId', 'message', 'scheduledPublishTime'],
      proof: hasId,
      done: (write) => `Done — scheduled on the Page "${onPage(write)}", ${write.values.dueAt}.`,
    },
    publishPagePhoto: { name: 'Publish a Page photo', needs: ['pageId'], takesMedia: true, proof: hasId, done: posted },
    publishPageVideo: { name: 'Publish a Page video', needs: ['pageId'], takesMedia: true, proof: hasId, done: posted },
    publishPageReel: {
      name: 'Publish a Page Reel',
      needs: ['pageId'],
      takesMedia: true,
      proof: { kind: 'result', field: 'published' },
      done: posted,
    },
    publishPagePhotoStory: {
      ...{ name: 'Publish a Page photo story', needs: ['pageId'], takesMedia: true, proof: hasId, done: posted },
      // The photo is uploaded unpublished, and the story is then made from its id. Without that
      // id, the failure of the first call is the answer.
      async send(write) {
        const photo = await hiddenPhoto(write)
        const { pageId } = write.values
        return photo.ok ? write.call('publishPagePhotoStory', { pageId, photoId: idIn(photo) }) : photo
      },
    },
    publishPageVideoStory: {
      ...{ name: 'Publish a Page video story', needs: ['pageId'], takesMedia: true, proof: hasId, done: posted },
      // The story call takes a `videoId`, so the video has to go up before it. Where that fails or
      // brings no id, no story is tried.
      async send({ values, call }) {
        const { pageId, mediaUrl, caption } = values
        const video = withId(await call('publishPageVideo', { pageId, mediaUrl, caption }), 'video')
        return video.ok ? call('publishPageVideoStory', { pageId, videoId: idIn(video) }) : video
      },
    },
    addComment: { name: 'Add a comment', proof: hasId, done: () => 'Done — comment posted.' },
    addReaction: { name: 'Add a reaction', proof: succeeded, done: () => 'Done — reaction added.' },
    removeReaction: { name: 'Remove a reaction', proof: succeeded, done: () => 'Done — reaction removed.' },
    updatePagePost: {
      name: 'Edit a Page post',
      proof: { kind: 'match', op: 'getPost', field: 'message', value: 'message' },
    },
    sendMessenger: {
      name: 'Send a Messenger message',
      proof: { kind: 'hasField', field: 'message_id' },
      done: sent,
    },
    sendMessengerAttach: {
      name: 'Send a Messenger message with a file',
      needs: ['pageId', 'recipientId'],
      takesMedia: 'any',
      proof: { kind: 'hasField', field: 'message_id' },
      done: sent,
      /** Messenger takes a file or a text at once. Without the file the text would speak of nothing. */
      async send(write) {
        const { pageId, recipientId, mediaUrl, text } = write.values
        const [file] = mediaIn(write)
        // With an address alone there is no file to judge by, and the type is left out of the
        // call.
        const attachmentType = file && kindOf(file)
        const answer = await write.call('sendMessengerAttach', {
          ...{ pageId, recipientId, attachmentUrl: mediaUrl },
          ...(attachmentType && { attachmentType }),
        })
        // The text follows only after the file has gone through.
        if (!answer.ok || !text) return answer
        const said = await write.call('sendMessenger', { pageId, recipientId, text })
        // The file is already with the person, so its answer stands and the lost text becomes a
        // note. Returning the failure would tell of the whole as not sent.
        if (!said.ok) write.note = write.words('write.textLost')
        return answer
      },
    },
  },
  async prepare(write) {
    // Has to be read before takeMedia, which turns "schedulePagePost" with a photo into
    // "publishPagePhoto" and so loses the wish for a later time.
    const isLater = write.op === 'schedulePagePost'
    takeMedia(write)
    // The time comes first, as it may still swap the row that takeMedia has chosen. A sentence
    // from one step ends the chain, so the user gets one question at a time.
    return (await findTime(write, isLater)) ?? (await findPerson(write)) ?? (await findPage(write)) ?? findMedia(write)
  },
  beforeSending: withMedia,
  // Comments and reactions without a Page are shown by the id of what they belong to. Otherwise
  // the parts that are known are joined, as in "Page Bakery" with the time behind it.
  target: (write) => {
    const { pageId, person, dueAt, objectId, postId } = write.values
    return pageId ? [person, `Page ${onPage(write)}`, dueAt].filter(Boolean).join(' · ') : textOf(objectId ?? postId)
  },
  aside: answeredIn,
  place: ({ values }) => ({ postId: values.postId }),
  // `recipientId` is listed only where a person's name is there to be shown in its place.
  unsaid: ({ values }) => [
    'pageId',
    'objectId',
    'postId',
    'scheduledPublishTime',
    ...(values.person ? ['recipientId'] : []),
  ],
}

/**
 * There is no preparing step: the event's name is used just as the order gives it, in the target
 * and in the closing sentence.
 */
export const ifttt: Changes = {
  rows: {
    triggerEvent: {
      name: 'Trigger an IFTTT event',
      proof: { kind: 'said' },
      done: ({ values }) =>
        `IFTTT says that it has taken the event "${values.event}". What came of it I can’t see from here.`,
    },
  },
  target: ({ values }) => `Event ${values.event}`,
  // Nothing from the answer is kept as a place.
  place: () => ({}),
}
