/*
 * Turns named operations on Pages, Messenger and share links into Graph API calls and trims many
 * of the answers into short rows. Work on a Page usually starts by trading the user's key for that
 * Page's key, through pageWith when the Page is named or ownerOf when only a post or comment is.
 * Both hand back a Page made by pageBy, whose get, post and delete carry that key. Nothing is kept
 * between calls, so the key is fetched anew for each operation. Reels and video stories depend on
 * order: start, transfer, then finish.
 */
import type { facebook as leg } from '#connectors/operations/facebook'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { guardedFetch } from '../../outside/guarded'
import { listed } from '../entries'
import { metaCode, mostTalks, ofTalk, talksIn } from '../meta'
import { type Api, at, type Path, type Query, type Raw, Refused, type Service } from '../service'
import { answerIn, asMeant, filled, rowsOf } from '../values'

/**
 * Goes into the main base, the graph-video base and the upload path alike, so the three always
 * speak the same version.
 */
const version = 'v23.0'
const post = 'id,message,created_time,permalink_url'
/**
 * Each Page searched costs a request of its own in listMessages, and this bounds how many are sent
 * at once. Pages past the fifth are not searched.
 */
const mostPages = 5
/**
 * followersOf reads these two fields, so a request that leaves them out gets an empty follower
 * text.
 */
const followed = 'fan_count,followers_count'

export const facebook: Service<typeof leg> = {
  base: `https://graph.facebook.com/${version}`,
  hosts: ['graph-video.facebook.com', 'rupload.facebook.com'],
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  codeOf: metaCode,
  probe: (api) => api.get(at`/me`, { fields: 'id,name' }),
  ops: {
    getPost: async (api, { postId }) => (await ownerOf(api, postId)).get(at`/${postId}`, { fields: post }),
    async getPostComments(api, { postId }) {
      const page = await ownerOf(api, postId)
      const { data } = recordOf(await page.get(at`/${postId}/comments`, { fields: 'id,message,from,created_time' }))
      return listed(data, ({ from, message }) => ({ name: recordOf(from).name, subject: message }))
    },
    resolveShareLink: (_, { url }) => openLink(String(url)),
    async feedEventsStories(api, { pageId }) {
      // Without a pageId the user's own key and "me" are used, and stories are not asked for at
      // all.
      const page = pageId ? await pageWith(api, pageId) : plain(api)
      const who = pageId || 'me'
      // Awaited alone and outside ifAllowed, so a refusal here ends the operation before events
      // and stories are requested.
      const feed = rowsOf(recordOf(await page.get(at`/${who}/feed`, { fields: post, limit: 10 })).data)
      // Many keys may read the feed alone.
      const [events, stories] = await Promise.all([
        ifAllowed(page.get(at`/${who}/events`, { fields: 'id,name,start_time', limit: 10 })),
        pageId ? ifAllowed(page.get(at`/${who}/stories`)) : [],
      ])
      // Null stands for a refusal and an empty array for an allowed answer with nothing in it.
      // Only the first counts here, so a Page that merely has no events or stories is not reported
      // as lacking permission.
      if (feed.length === 0 && !events && !stories) throw new Refused('scope_missing')
      return { feed, events: events ?? [], stories: stories ?? [] }
    },
    async pageBestPosts(api, { pageId }) {
      // limit(0) with summary(true) asks for the total of an edge without its entries, which
      // totalOf then reads.
      const fields = `${post},shares,reactions.limit(0).summary(true),comments.limit(0).summary(true)`
      const page = await pageWith(api, pageId)
      const { data } = recordOf(await page.get(at`/${pageId}/posts`, { fields, limit: 50 }))
      const counted = rowsOf(data).map((one) => ({
        id: one.id,
        message: one.message,
        permalink_url: one.permalink_url,
        reactions: totalOf(one.reactions),
        comments: totalOf(one.comments),
        shares: Number(recordOf(one.shares).count ?? 0),
      }))
      const echo = (one: (typeof counted)[number]) => one.reactions + one.comments + one.shares
      // Ranks within the one batch of at most 50 posts fetched above, not the Page's whole
      // history. A post with 10 reactions, 4 comments and 2 shares scores 16 and comes before one
      // with 12, 1 and 0, which scores 13.
      const best = counted.sort((one, other) => echo(other) - echo(one)).slice(0, 10)
      return listed(best, ({ message, reactions, comments, shares }) => ({
        title: message || '(no text)',
        summary: `reactions: ${reactions}, comments: ${comments}, shares: ${shares}`,
      }))
    },
    async pageBestTime(api, { pageId }) {
      const page = await pageWith(api, pageId)
      const { data } = recordOf(await page.get(at`/${pageId}/posts`, { fields: 'created_time', limit: 5 }))
      // When fans are online is no longer told.
      return { best_hour: null, recent_post_times: rowsOf(data).map((one) => String(one.created_time).slice(0, 16)) }
    },
    // creation_time counts seconds while Date wants milliseconds, hence the factor of 1000. The
    // summary is in UTC, down to the minute, and a missing time is passed on as it is.
    async pageStories(api, { pageId }) {
      const { data } = recordOf(await (await pageWith(api, pageId)).get(at`/${pageId}/stories`))
      return listed(data, ({ media_type: kind, status, creation_time: made, post_id: id }) => ({
        title: kind || 'story',
        subject: status,
        summary: made && new Date(Number(made) * 1000).toISOString().slice(0, 16).replace('T', ' '),
        id,
      }))
    },
    async listPages(api, { limit }) {
      const { data } = recordOf(await api.get(at`/me/accounts`, { fields: `id,name,category,${followed}`, limit }))
      return listed(data, ({ name, category, ...page }) => ({ name, subject: category, summary: followersOf(page) }))
    },
    async getPage(api, { pageId }) {
      const fields = `id,name,category,about,website,link,${followed}`
      // The user's own Pages are tried first because they can be matched by name as well as by id.
      // With several matches the first is taken.
      const [own] = await pagesCalled(api, pageId, fields)
      // A Page that is not among the user's own is read directly, which needs an id or handle that
      // Graph itself resolves.
      const page = own ?? recordOf(await api.get(at`/${pageId}`, { fields }))
      const { id, name, category, about, website, link } = page
      return filled({ name, category, about, followers: followersOf(page), website, link, id })
    },
    /** Facebook finds no words there, so they are looked for in the latest talks of each Page. */
    async listMessages(api, { pageId, query }) {
      const pages = await pagesCalled(api, pageId, 'id,name,access_token')
      if (pages.length === 0) throw new Refused('not_found')
      const talks = pages.slice(0, mostPages).map(async ({ id, name: page, access_token: key }) => {
        const asked = { platform: 'messenger', fields: ofTalk, limit: mostTalks }
        const found = await pageBy(api, String(key)).get(at`/${id}/conversations`, asked)
        return talksIn(found, String(id), query, { pageId: id, page })
      })
      const found = await Promise.all(talks)
      // The spread must come first: it brings the other fields of the first searched result, and
      // data then replaces that result's rows with those of all Pages. If none was searched, the
      // spread adds nothing.
      return { ...found.find(({ searched }) => searched), data: found.flatMap(({ data }) => data) }
    },
    sendMessenger: (api, { pageId, recipientId, text }) => send(api, pageId, recipientId, { text }),
    sendMessengerAttach(api, { pageId, recipientId, attachmentUrl: url, attachmentType: type }) {
      return send(api, pageId, recipientId, { attachment: { type: type || kindOf(url), payload: { url } } })
    },
    async publishPagePost(api, { pageId, message, link }) {
      // Checked before pageWith, so an empty post costs no request.
      if (!message && !link) throw new Refused('invalid_request', { missing: 'message' })
      return (await pageWith(api, pageId)).post(at`/${pageId}/feed`, { message, link })
    },
    async publishPagePhoto(api, { pageId, mediaUrl: url, caption, published }) {
      // Only an exact false holds the photo back; whatever else asMeant gives publishes it.
      const isPublished = asMeant(published) !== false
      return (await pageWith(api, pageId)).post(at`/${pageId}/photos`, { url, caption, published: isPublished })
    },
    async publishPageVideo(api, { pageId, mediaUrl, caption }) {
      // The other host applies only to calls made through the returned Page. The key itself is
      // still fetched from the main base.
      const page = await pageWith(api, pageId, `https://graph-video.facebook.com/${version}`)
      return page.post(at`/${pageId}/videos`, { file_url: mediaUrl, description: caption })
    },
    async publishPageReel(api, { pageId, mediaUrl, caption }) {
      const page = await pageWith(api, pageId)
      // Covers the start and the transfer. The finish below must name the same id on the same
      // path, and it is what puts the reel online.
      const id = await sendVideo(page, at`/${pageId}/video_reels`, mediaUrl)
      const wanted = { upload_phase: 'finish', video_id: id, video_state: 'PUBLISHED', description: caption }
      const { success } = recordOf(await page.post(at`/${pageId}/video_reels`, wanted))
      return { id, published: success === true }
    },
    async publishPagePhotoStory(api, { pageId, photoId }) {
      return published(await (await pageWith(api, pageId)).post(at`/${pageId}/photo_stories`, { photo_id: photoId }))
    },
    /** A story's video has to be sent as one, also where the Page has it already. */
    async publishPageVideoStory(api, { pageId, videoId }) {
      const page = await pageWith(api, pageId)
      // source is the address of the stored video file, which sendVideo hands back to Facebook for
      // the new upload.
      const { source } = recordOf(await page.get(at`/${videoId}`, { fields: 'source' }))
      if (!source) throw new Refused('not_found')
      const path = at`/${pageId}/video_stories`
      const id = await sendVideo(page, path, source)
      return published(await page.post(path, { upload_phase: 'finish', video_id: id }))
    },
    async schedulePagePost(api, { pageId, message, link, scheduledPublishTime: due, attachedMedia }) {
      const media = listOf(asMeant(attachedMedia))
      if (!message && !link && media.length === 0) throw new Refused('invalid_request', { missing: 'message' })
      // secondsOf gives 0 for a time it cannot read, so the check below refuses it and nothing is
      // posted.
      const seconds = secondsOf(due)
      if (!seconds) throw new Refused('invalid_request', { missing: 'scheduledPublishTime' })
      // Graph takes a scheduled time only together with published: false.
      const wanted = { message, link, published: false, scheduled_publish_time: seconds }
      const page = await pageWith(api, pageId)
      return page.post(at`/${pageId}/feed`, { ...wanted, ...(media.length > 0 && { attached_media: media }) })
    },
    async addReaction(api, { objectId, reactionType }) {
      // A Page can like, and nothing else.
      if (!/^like$/i.test(String(reactionType).trim())) throw new Refused('unknown_op')
      return (await ownerOf(api, objectId)).post(at`/${objectId}/likes`)
    },
    removeReaction: async (api, { objectId }) => (await ownerOf(api, objectId)).delete(at`/${objectId}/likes`),
    addComment: async (api, { objectId, message }) => {
      return (await ownerOf(api, objectId)).post(at`/${objectId}/comments`, { message })
    },
    updatePagePost: async (api, { postId, message }) => {
      return (await ownerOf(api, postId)).post(at`/${postId}`, { message })
    },
    getVideoStatus: (api, { videoId }) => api.get(at`/${videoId}`, { fields: 'id,status' }),
  },
}

interface Page {
  get(path: Path, query?: Query): Promise<unknown>
  post(path: Path, body?: unknown): Promise<unknown>
  delete(path: Path): Promise<unknown>
  /** Of the Page. */
  key: string
  /**
   * Kept beside the key so that sendVideo can reach the upload host with headers of its own, past
   * the Bearer header that get and post set.
   */
  api: Api
}

/** What a Page does or shows needs a key of its own, which its owner's opens. */
async function pageWith(api: Api, pageId: unknown, base?: string): Promise<Page> {
  const { access_token: key } = recordOf(await api.get(at`/${pageId}`, { fields: 'access_token' }))
  // Graph leaves the field out when the user's key has no sufficient hold on the Page, so a
  // missing key is told as a missing permission.
  if (typeof key !== 'string') throw new Refused('scope_missing')
  return pageBy(api, key, base)
}

/** Those of the user's own Pages that are named, or all. */
async function pagesCalled(api: Api, named: unknown, fields: string): Promise<Record<string, unknown>[]> {
  // One batch of up to 100 Pages is read, and matching happens within it.
  const { data } = recordOf(await api.get(at`/me/accounts`, { fields, limit: 100 }))
  const wanted = textOf(named).trim().toLowerCase()
  // Both sides are trimmed and lowercased, so " My Shop" finds "my shop". Names need not be
  // unique, so more than one Page can come back.
  const isMeant = (called: unknown) => textOf(called).trim().toLowerCase() === wanted
  return rowsOf(data).filter(({ id, name }) => !wanted || isMeant(id) || isMeant(name))
}

/** "1,234 fans, 1,300 followers" */
function followersOf(page: Record<string, unknown>): string {
  const counts = Object.entries({ fans: page.fan_count, followers: page.followers_count })
  // A count of 0 is still told, as "0 fans"; one that is missing or not a number is dropped along
  // with its label.
  const told = counts.flatMap(([who, count]) =>
    typeof count === 'number' ? `${count.toLocaleString('en')} ${who}` : [],
  )
  return told.join(', ')
}

/** The Page that a post or comment belongs to: their ids begin with its id, or nothing tells, and the only one is meant. */
async function ownerOf(api: Api, objectId: unknown): Promise<Page> {
  const { data } = recordOf(await api.get(at`/me/accounts`, { fields: 'id,access_token', limit: 100 }))
  const pages = rowsOf(data)
  // The underscore belongs to the test: "123_456" is matched by Page 123 but not by Page 12.
  const owner = pages.find(({ id }) => String(objectId).startsWith(`${id}_`)) ?? (pages.length === 1 ? pages[0] : null)
  // Without an owner or its key the call goes out under the user's own key, and Facebook decides
  // whether that is enough.
  return typeof owner?.access_token === 'string' ? pageBy(api, owner.access_token) : plain(api)
}

const plain = (api: Api): Page => pageBy(api, api.credential.key)

function pageBy(api: Api, key: string, base?: string): Page {
  // Headers in wanted are spread last, so they add to the Authorization header, and method cannot
  // be overridden by wanted. base is left out altogether when not given.
  const ask = async (path: Path, method: Raw['method'], wanted: Raw = {}) => {
    const headers = { Authorization: `Bearer ${key}`, ...wanted.headers }
    return answerIn(await api.send(path, { ...wanted, method, headers, ...(base && { base }) }))
  }
  return {
    key,
    api,
    get: (path, query = {}) => ask(path, 'GET', { query }),
    // JSON.stringify drops undefined fields, so callers can pass an optional message, link or
    // caption without checking it first.
    post: (path, body = {}) =>
      ask(path, 'POST', { body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } }),
    delete: (path) => ask(path, 'DELETE'),
  }
}

async function ifAllowed(answer: Promise<unknown>): Promise<unknown[] | null> {
  try {
    return listOf(recordOf(await answer).data)
  } catch (error) {
    // Just these two codes turn into null. Any other failure is thrown on and, through
    // Promise.all, fails the whole operation.
    if (error instanceof Refused && ['scope_missing', 'provider_refused'].includes(error.code)) return null
    throw error
  }
}

/**
 * RESPONSE marks the message as an answer to one the person sent, which Messenger accepts only for
 * a limited time after that message.
 */
async function send(api: Api, pageId: unknown, recipientId: unknown, message: object): Promise<unknown> {
  const page = await pageWith(api, pageId)
  return page.post(at`/${pageId}/messages`, { recipient: { id: recipientId }, messaging_type: 'RESPONSE', message })
}

/** Facebook fetches it from where it lies. */
async function sendVideo(page: Page, path: Path, address: unknown): Promise<unknown> {
  // Opens the upload and yields the id that the transfer and the caller's finish both refer to.
  // The caller must send that finish to the same path.
  const { video_id: id } = recordOf(await page.post(path, { upload_phase: 'start' }))
  if (!id) throw new Refused('provider_failed', { detail: 'Facebook did not return a video id' })
  await page.api.send(at`/video-upload/${version}/${id}`, {
    method: 'POST',
    base: 'https://rupload.facebook.com',
    headers: { Authorization: `OAuth ${page.key}`, file_url: String(address) },
  })
  return id
}

function published(answer: unknown): unknown {
  const { post_id: id, success } = recordOf(answer)
  return { id, success }
}

/**
 * An edge without a total counts as 0, which keeps the sum used for ranking a number.
 */
const totalOf = (edge: unknown) => Number(recordOf(recordOf(edge).summary).total_count ?? 0)

function kindOf(address: unknown): string {
  // Only the pathname is tested, so "photo.jpg?size=2" still ends in .jpg. An address that cannot
  // be parsed gives an empty path and ends up as "file".
  const path = URL.canParse(String(address)) ? new URL(String(address)).pathname : ''
  if (/\.(png|jpe?g|gif|webp)$/i.test(path)) return 'image'
  if (/\.(mp4|mov|webm|m4v)$/i.test(path)) return 'video'
  return /\.(mp3|m4a|ogg|wav|aac)$/i.test(path) ? 'audio' : 'file'
}

/** Seconds or milliseconds since 1970, or a time in words that a computer reads. */
function secondsOf(time: unknown): number {
  const number = Number(time)
  // Above 1e11 a number is taken as milliseconds, below it as seconds: as seconds that bound lies
  // thousands of years ahead, as milliseconds in the early 1970s. So 1700000000 and 1700000000000
  // both come out as 1700000000.
  const milliseconds = Number.isFinite(number) ? (number > 1e11 ? number : number * 1000) : Date.parse(String(time))
  return Number.isFinite(milliseconds) ? Math.round(milliseconds / 1000) : 0
}

/** Where a link leads that Facebook has made for sharing. It is opened as anybody would, without a key. */
async function openLink(link: string): Promise<object> {
  if (!isFacebook(link)) throw new Refused('blocked_host')
  const { url, trouble } = await guardedFetch(link, { redirects: 6, bytes: 100_000 })
  // Running out of redirects is tolerated, as the address given back may already name the post.
  // Other trouble ends the attempt.
  if (trouble && trouble !== 'redirects') throw new Refused('unreachable')
  const opened = new URL(url)
  const login = /^\/login/.test(opened.pathname)
  // Facebook's login page carries the address that was asked for in "next". It is used only if it
  // lies on Facebook too; otherwise the login address itself is returned.
  const beyond = login ? opened.searchParams.get('next') : null
  const address = beyond && isFacebook(beyond) ? beyond : url
  // Takes the id after a path part or a query name: "/videos/123/" gives 123 and
  // "?story_fbid=42&id=7" gives 42. With no match, post_id is left out of the result.
  const post = /(?:\/(?:posts|videos|reel|permalink)\/|[?&](?:story_fbid|fbid|v)=)([\w-]+)/.exec(address)?.[1]
  return { resolved_url: address, ...(post && { post_id: post }), ...(login && { login }) }
}

/**
 * The name must start the host or follow a dot, so "m.facebook.com" passes and "notfacebook.com"
 * does not. Text that is no address gives false instead of throwing.
 */
function isFacebook(address: string): boolean {
  return URL.canParse(address) && /(^|\.)(facebook\.com|fb\.com|fb\.me|fb\.watch)$/.test(new URL(address).hostname)
}
