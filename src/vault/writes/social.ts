/*
 * Describes the changes that can be made on Facebook, Instagram and IFTTT: for each operation its
 * name, what proves it and mostly what is said afterwards, along with the steps that fill gaps
 * beforehand. These steps share one `Write` and put what they find back into its `values`, where
 * later steps and the closing sentences read it. Each answers undefined to go on, or a sentence
 * for the user that stops the change. Attached files are uploaded in a step of their own,
 * `withMedia`. An Instagram post then becomes a container, which is created, asked for its status
 * and published, if need be by a later request.
 */
import type { ConnectorAnswer } from '#connectors/call'
import { momentOf } from '#core/when'
import { userZone } from '#core/zone'
import { LV_BASE102 } from '#relay/deployment'
import { lvPost5 } from '#relay/live-view'
import { isPrivateHost } from '#rules/pages/addresses'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { instantIn, wallTimeOf } from '#rules/time/calendar'
import { asCalendarsTake } from '#vault/writes/calendar'
import { base64Of } from '#vault/writes/files'
import { writeErrorLine127 } from '#vault/writes/lines'
import { isCalled } from '#vault/writes/named'
import type { Changes, Write, WriteRow } from '#vault/writes/row'
import { correspondents, type Network } from '#vault/writes/talks'

const hasId = { kind: 'hasField', field: 'id' } as const
const succeeded = { kind: 'result', field: 'success' } as const

/** The Page that is named, or the only one. A name is never guessed. */
async function findPage(write: Write): Promise<string | undefined> {
  const { values, read, op } = write
  const named = textOf(values.pageId ?? values.page).trim()
  // Digits alone count as an id already, and an operation without "Page" in its name, such as
  // `addComment`, needs no Page.
  if (/^\d+$/.test(named) || !op.includes('Page')) return undefined
  const { ok, result, error, detail } = await read('listPages')
  if (!ok) return writeErrorLine127(error, detail)
  const pages = listOf(recordOf(result).data)
    .map(recordOf)
    .map(({ id, name }) => ({ id: textOf(id), name: textOf(name) }))
  // Without a name every Page stays a candidate, so a single one is taken by itself, while two
  // lead to the question below. With a name, no match and several matches both lead there.
  const [page, ...others] = named ? pages.filter((one) => isCalled(one, named)) : pages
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

/** Whom a message goes to, by name. Only who has written to the user can be written to. */
async function findPerson({ service, op, values, read }: Write): Promise<string | undefined> {
  if (op !== 'sendMessenger' && op !== 'sendDm') return undefined
  const named = textOf(values.recipientId ?? values.to ?? values.recipient ?? values.name).trim()
  // Digits are enough for an Instagram message. A Messenger message needs its Page as well, so
  // without a `pageId` even digits go through the search, which can supply one.
  if (!named || (/^\d+$/.test(named) && (values.pageId || op === 'sendDm'))) return undefined
  const found = await correspondents(service as Network, named, read)
  // Null means the network gave no answer. An empty list means it did, but nobody fits, which gets
  // a sentence of its own below.
  if (!found) return writeErrorLine127()
  const [person, ...others] = found
  if (!person) return `I found no talk with ${named} there. Only people who have written to you can be written to.`
  if (others.length > 0) return `Whom do you mean? There are ${found.map(({ name }) => name).join(', ')}.`
  const { id, name, pageId, page } = person
  // The id takes the place of the name in `recipientId`, and `person` keeps the name for the
  // sentences. Page fields are added only if the talk has a Page, so they never overwrite known
  // ones with undefined.
  Object.assign(values, { recipientId: id, person: name, ...(pageId && { pageId, pageName: page }) })
  return undefined
}

/**
 * Counted for each file, not for all together: ten files of 19 MB pass, and so does one of exactly
 * 20,000,000 bytes.
 */
const mostBytes = 20_000_000

/**
 * A browser may leave `type` empty for a format it doesn't know, so the ending counts too:
 * `photo.HEIC` without a type is still media.
 */
const isMedia = ({ name, type }: File) =>
  /^(?:image|video)\//.test(type) || /\.(?:jpe?g|png|gif|webp|hei[cf]|mp4|mov|webm|m4v)$/i.test(name)

const mediaIn = ({ files }: Write) => files.flatMap(({ file }) => (file && isMedia(file) ? [file] : []))

/** The service fetches a photo or a video itself, so it has to be where that can be done. */
function findMedia(write: Write): string | undefined {
  const { values, row, service } = write
  // A link in `mediaUrl` wins over attached files: they are not checked here, and `withMedia`
  // doesn't upload them either.
  if (!row.takesMedia || values.mediaUrl) return undefined
  const media = mediaIn(write)
  if (media.length === 0) return 'Which photo or video should I post? Attach it, or paste its link.'
  const most = service === 'instagram' ? 10 : 1
  if (media.length > most)
    return `Only ${most} can go into a post there, so nothing was posted. Attach just what is to be seen.`
  if (media.some(({ size }) => size > mostBytes)) return 'That file is too large to post — up to 20 MB can be sent.'
  // Resolved against the address of the page, so that a relative base has a host name to check as
  // well.
  if (isPrivateHost(new URL(LV_BASE102, location.href).hostname))
    return 'The service has to fetch the file itself, and this server can’t be reached from outside. Paste a link to the photo or video, and I will go ahead.'
  // Only a description: 1,200 bytes read as `cat.jpg (2 kB)`. The upload takes the files
  // themselves from the `Write` again.
  values.file = media.map(({ name, size }) => `${name} (${Math.ceil(size / 1000)} kB)`).join(', ')
  return undefined
}

const notUploaded = 'That file could not be uploaded, so nothing was posted — try again in a moment.'

/** Only after a yes does an attached file get a public address. */
async function withMedia(write: Write): Promise<string | undefined> {
  const media = mediaIn(write)
  if (!write.row.takesMedia || write.values.mediaUrl || media.length === 0) return undefined
  try {
    const addresses: string[] = []
    // One after another, so the addresses keep the order of the files. If one upload throws, those
    // gathered so far are dropped and `mediaUrl` stays unset.
    for (const file of media) {
      const upload = { name: file.name, type: file.type, data: await base64Of(file) }
      addresses.push((await lvPost5('/upload', upload, 60_000)).url)
    }
    // A single address stays plain text and several become a list; `prepared` takes both.
    write.values.mediaUrl = addresses.length > 1 ? addresses : addresses[0]
    return addresses.every(Boolean) ? undefined : notUploaded
  } catch {
    return notUploaded
  }
}

/**
 * Ten minutes in milliseconds. At 12:00 sharp, 12:09 is refused and 12:10 is taken.
 */
const soonest = 10 * 60_000

/** Facebook keeps a text until its hour. With a photo, and on Instagram, there is nobody who would. */
function findTime(write: Write): string | undefined {
  const { values, op } = write
  // The first of the three that holds any text counts, so an empty `scheduledPublishTime` gives
  // way to `when`.
  const said = [values.scheduledPublishTime, values.when, values.time].map(textOf).find(Boolean)
  // Without a time, an ordinary post goes on as one for now. The two scheduling operations
  // continue, to be refused or asked for a time below.
  if (!said && op !== 'schedulePagePost' && op !== 'schedulePost') return undefined
  if (write.row.takesMedia || op === 'schedulePost')
    return 'I can only keep a text for a Facebook Page until its time, no photo or video and nothing for Instagram, so nothing was posted. Ask me again when it is to go out.'
  if (op !== 'schedulePagePost' && op !== 'publishPagePost') return undefined
  const typed = asCalendarsTake(said)
  // A day with hour and minute, like `2030-05-01T18:30`, has sixteen characters. Anything shorter,
  // such as a day alone, counts as no time and leads to the question.
  const time = typed.length < 16 ? null : wallTimeOf(typed)
  if (!time) return 'On which day and at what time is it to be posted?'
  // The time said is one on the user's clock. Their zone turns it into a moment in milliseconds,
  // which can be compared with now and written as ISO text.
  const at = instantIn(time, userZone())
  if (at < Date.now() + soonest) return 'That time has already passed, or is too near — give me a later one.'
  // A post with a time turns from publishing into scheduling. Operation and row have to change
  // together, because the row brings the needs and the closing sentence that belong to the
  // operation.
  write.op = 'schedulePagePost'
  write.row = facebook.rows.schedulePagePost!
  values.scheduledPublishTime = new Date(at).toISOString()
  values.dueAt = momentOf(at)
  return undefined
}

/**
 * The name is missing when the Page was given by its id, since `findPage` then looks nothing up;
 * the id stands in for it.
 */
const onPage = (write: Write) => textOf(write.values.pageName ?? write.values.pageId)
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
      // `person` is set only when the recipient was looked up, so one given by id is called
      // "them".
      done: (write) => `Done — message sent to ${write.values.person ?? 'them'} on ${onPage(write)}.`,
    },
  },
  // The time comes first because it can swap the operation and the row that later steps read, and
  // it can refuse without asking the service anything. The first sentence ends the chain, so
  // nothing more is looked up once there is something to tell.
  prepare: async (write) => findTime(write) ?? (await findPerson(write)) ?? (await findPage(write)) ?? findMedia(write),
  beforeSending: withMedia,
  target: (write) => {
    const { pageId, person, dueAt, objectId, postId } = write.values
    return pageId ? [person, `Page ${onPage(write)}`, dueAt].filter(Boolean).join(' · ') : textOf(objectId ?? postId)
  },
  place: ({ values }) => ({ postId: values.postId }),
  // `recipientId` joins the list only once there is a `person`, whose name `target` shows.
  unsaid: ({ values }) => [
    'pageId',
    'objectId',
    'postId',
    'scheduledPublishTime',
    ...(values.person ? ['recipientId'] : []),
  ],
}

/**
 * Only the ending tells, with or without a query behind it: `clip.mp4?x=1` is a video, while an
 * address without an ending is taken for an image.
 */
const isVideo = (address: string) => /\.(?:mp4|mov|webm|m4v)(?:$|\?)/i.test(address)
/**
 * With the pause below this makes ten questions and about 30 seconds of waiting, plus the time the
 * calls take.
 */
const tries = 10
const pause = 3000

const mediaAt = (address: string) =>
  isVideo(address) ? { videoUrl: address, mediaType: 'REELS' } : { mediaUrl: address, mediaType: 'IMAGE' }

/** One container for a single photo or video, and one around those of several. */
async function prepared({ values, call }: Write): Promise<ConnectorAnswer> {
  const { igUserId, caption } = values
  // Makes one list of either form: a single address becomes a list of one, and a list stays as it
  // is.
  const [first = '', ...others] = [values.mediaUrl].flat().map(textOf)
  if (others.length === 0) return call('createContainer', { igUserId, caption, ...mediaAt(first) })
  const children: string[] = []
  for (const address of [first, ...others]) {
    const part = await call('createContainer', { igUserId, isCarouselItem: true, ...mediaAt(address) })
    // The first part that fails ends it with the service's own answer, before a container around
    // the others is asked for.
    if (!part.ok) return part
    children.push(textOf(recordOf(part.result).id))
  }
  const mediaType = 'CAROUSEL'
  // One missing id is enough to stop, or the carousel would lack a part. The ids are sent as JSON
  // text, like `["11","12"]`.
  return children.every(Boolean)
    ? call('createContainer', { igUserId, caption, mediaType, children: JSON.stringify(children) })
    : failed('Instagram did not return a container id.')
}

/** Instagram prepares what it is given, and publishes it once that is done. */
async function publish(write: Write): Promise<ConnectorAnswer> {
  const { values, call } = write
  const { igUserId } = values
  const made = await prepared(write)
  const containerId = textOf(recordOf(made.result).id)
  if (!made.ok) return made
  if (!containerId) return failed('Instagram did not return a container id.')
  for (let turn = 0; turn < tries; turn += 1) {
    const { ok, result } = await call('getContainerStatus', { containerId })
    const status = textOf(recordOf(result).status_code)
    if (/ERROR|EXPIRED/.test(status)) return failed('Instagram could not process the media')
    // Where no status can be read, it tries to publish instead of waiting, and the answer to that
    // call decides. Only a readable status other than `FINISHED`, such as `IN_PROGRESS`, leads to
    // another turn.
    if (!ok || !status || status === 'FINISHED') return call('publishContainer', { igUserId, containerId })
    await new Promise((goOn) => setTimeout(goOn, pause))
  }
  // Not published yet, though it counts as ok: `id` satisfies the proof, and `containerId` makes
  // `done` say that the media is still being prepared.
  return { ok: true, result: { id: containerId, containerId } }
}

/** Long videos take their time. Whoever asks later goes on from there. */
const finish = async ({ values, call }: Write): Promise<ConnectorAnswer> => {
  const { igUserId, containerId } = values
  const { result } = await call('getContainerStatus', { containerId })
  const status = textOf(recordOf(result).status_code)
  if (/ERROR|EXPIRED/.test(status)) return failed('Instagram could not process the media')
  // Asks only once and hands the container back if it is still in work, so the user can ask again.
  // Any other status, even none, goes on to publishing.
  if (status === 'IN_PROGRESS') return { ok: true, result: { id: containerId, containerId } }
  return call('publishContainer', { igUserId, containerId })
}

/**
 * Has the shape of a connector's own refusal, so a failure found here travels the same way as one
 * from the service.
 */
const failed = (detail: string): ConnectorAnswer => ({ ok: false, error: 'provider_failed', detail })

const published: Pick<WriteRow, 'proof' | 'done'> = {
  proof: hasId,
  // The words "the container is" are also the memory of an unfinished post: `lastContainer`
  // searches the chat for them. Whoever changes the sentence has to change that pattern too.
  done: ({ answer }) =>
    answer.containerId
      ? `Instagram is still preparing the media — the container is ${textOf(answer.containerId)}. Say "finish the Instagram post" and I will publish it when it is ready.`
      : `Done — published to Instagram (post ${textOf(answer.id)}).`,
}

/**
 * The latest mention wins. The pattern stops at the full stop, so "the container is 178. Say"
 * yields `178`.
 */
const lastContainer = ({ chat }: Write) =>
  chat.messages
    .map(({ content }) => /the container is (\w+)/.exec(content ?? '')?.[1])
    .filter(Boolean)
    .at(-1)

/**
 * `leg` names the connector operation whose parameters `whatCanChange` lists for a row. Publishing
 * and finishing have a `send` of their own because each takes several calls that depend on one
 * another.
 */
export const instagram: Changes = {
  rows: {
    publishIgPost: {
      ...published,
      name: 'Publish a post',
      leg: 'createContainer',
      needs: [],
      takesMedia: true,
      send: publish,
    },
    finishIgPublish: {
      ...published,
      name: 'Finish a post',
      leg: 'publishContainer',
      needs: ['containerId'],
      send: finish,
    },
    /** Named, so that nobody takes "at six" for "now". */
    schedulePost: { ...published, name: 'Publish a post later', leg: 'createContainer' },
    sendDm: {
      name: 'Send an Instagram message',
      needs: ['recipientId', 'text'],
      proof: { kind: 'hasField', field: 'message_id' },
      done: () => 'Done — Instagram message sent.',
    },
    updateMedia: { name: 'Change post settings', proof: succeeded },
  },
  async prepare(write) {
    const trouble = findTime(write) ?? (await findPerson(write)) ?? findMedia(write)
    if (trouble) return trouble
    // Read last, once the checks before it have found nothing to ask. The container and publish
    // calls take the account's id from here.
    const { ok, result, error, detail } = await write.read('getProfile')
    if (!ok) return writeErrorLine127(error, detail)
    const { user_id, id, username } = recordOf(result)
    // A container that was named stays; otherwise the last one mentioned in the chat is taken. If
    // there is none, `containerId` stays empty, and the row lists it among its needs.
    if (write.op === 'finishIgPublish') write.values.containerId ||= lastContainer(write)
    Object.assign(write.values, { igUserId: textOf(user_id ?? id), account: username })
    return undefined
  },
  beforeSending: withMedia,
  target: ({ values }) => [values.person, 'Instagram', values.account].filter(Boolean).join(' · '),
  place: ({ answer, values }) => ({ mediaId: answer.id ?? values.mediaId }),
  unsaid: ({ values }) => ['igUserId', 'mediaType', ...(values.person ? ['recipientId'] : [])],
}

export const ifttt: Changes = {
  rows: {
    triggerEvent: {
      name: 'Trigger an IFTTT event',
      proof: { kind: 'said' },
      done: ({ values }) => `Done — IFTTT event "${values.event}" fired.`,
    },
  },
  target: ({ values }) => `Event ${values.event}`,
  place: () => ({}),
}
