/*
 * Reads an Instagram account with its posts, comments, conversations and figures, and publishes
 * and writes for it. Publishing takes several calls: createContainer prepares the media,
 * getContainerStatus tells how far it is, and publishContainer makes it public. Lists of media are
 * shaped by posts. Insights of a post and of the account meet in figures, which brings both forms
 * of Instagram's numbers down to one.
 */
import type { instagram as leg } from '#connectors/operations/instagram'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { metaCode, mostTalks, ofTalk, talksIn } from '../meta'
import { type Api, at, type Query, Refused, type Service } from '../service'
import { asMeant, rowsOf } from '../values'

const post = 'id,caption,media_type,media_url,permalink,timestamp,like_count,comments_count'
const ofPost = 'reach,likes,comments,saved,shares,total_interactions,views'
const ofAccount = 'reach,accounts_engaged,total_interactions,likes,comments,shares,saves,replies,views'
const day = 86_400_000

export const instagram: Service<typeof leg> = {
  base: 'https://graph.instagram.com/v23.0',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  codeOf: metaCode,
  // One field is enough to see whether the key works.
  probe: (api) => api.get(at`/me`, { fields: 'user_id' }),
  ops: {
    async getProfile(api, { username }) {
      const profile = await ownProfile(api)
      const wanted = String(username ?? '').replace(/^@/, '')
      // Of others nothing is told to an account that has signed in here.
      if (wanted && wanted.toLowerCase() !== String(profile.username).toLowerCase()) throw new Refused('unknown_op')
      return profile
    },
    async getPost(api, { mediaId }) {
      // With an id the one post comes back as Instagram gives it. Without one, the ten latest are
      // listed.
      if (mediaId) return api.get(at`/${mediaId}`, { fields: post })
      return posts(await api.get(at`/me/media`, { fields: post, limit: 10 }))
    },
    /** Those of others in which the user is tagged. */
    getTaggedMedia: async (api) => posts(await api.get(at`/me/tags`, { fields: `${post},username`, limit: 10 })),
    async getComments(api, { mediaId }) {
      const { data } = recordOf(await api.get(at`/${mediaId}/comments`, { fields: 'id,text,username,timestamp' }))
      return listed(data, ({ username, text, timestamp }) => ({ name: username, subject: text, summary: timestamp }))
    },
    getStories: async (api) => posts(await api.get(at`/me/stories`, { fields: 'id,media_type,permalink,timestamp' })),
    getPostInsights: (api, { mediaId }) => figures(api, mediaId, { metric: ofPost }),
    getAccountInsights(api, { range }) {
      // The first number in the text counts, held between 1 and 30: "last 14 days" gives 14, "90d"
      // gives 30, "0" gives 1, and a text without digits gives 7.
      const days = Math.min(Math.max(Number(/\d+/.exec(String(range ?? ''))?.[0] ?? 7), 1), 30)
      return accountFigures(api, Date.now() - days * day, Date.now())
    },
    getAccountInsightsWindow(api, { since, until }) {
      return accountFigures(api, Date.parse(textOf(since)), Date.parse(textOf(until)))
    },
    async listConversations(api, { query }) {
      // Neither request needs the other's answer, so they run side by side. If one fails, the
      // whole listing does.
      const [{ username }, talks] = await Promise.all([
        ownProfile(api),
        api.get(at`/me/conversations`, { platform: 'instagram', fields: ofTalk, limit: mostTalks }),
      ])
      return talksIn(talks, String(username), query)
    },
    sendDm: (api, { igUserId, recipientId, text }) => {
      return api.post(at`/${igUserId}/messages`, { recipient: { id: recipientId }, message: { text } })
    },
    createContainer(api, { igUserId, mediaUrl, videoUrl, caption, mediaType, children, isCarouselItem }) {
      // Being a part of a carousel has to be said outright; anything that doesn't come to true
      // counts as a post of its own.
      const isPart = asMeant(isCarouselItem) === true
      const wanted = String(mediaType ?? '').toUpperCase()
      // A video within a carousel must be called VIDEO, whatever was asked for. IMAGE is dropped
      // because Instagram takes a container without a type for an image. Others, such as REELS,
      // are passed on in capitals.
      const type = isPart && videoUrl ? 'VIDEO' : wanted === 'IMAGE' ? '' : wanted
      // Keys without a value are left out. The children of a carousel are the ids of containers
      // made before, sent as one text such as "1,2".
      return api.post(at`/${igUserId}/media`, {
        ...(mediaUrl ? { image_url: mediaUrl } : {}),
        ...(videoUrl ? { video_url: videoUrl } : {}),
        ...(type && { media_type: type }),
        ...(caption ? { caption } : {}),
        ...(isPart && { is_carousel_item: true }),
        ...(children ? { children: listOf(asMeant(children)).join(',') } : {}),
      })
    },
    getContainerStatus: (api, { containerId }) => api.get(at`/${containerId}`, { fields: 'id,status_code,status' }),
    // Instagram publishes a container only once its status is FINISHED, which can take a while for
    // videos.
    publishContainer: (api, { igUserId, containerId }) => {
      return api.post(at`/${igUserId}/media_publish`, { creation_id: containerId })
    },
    updateMedia(api, { mediaId, caption, commentEnabled }) {
      // Once it is published, its text stays as it is.
      if (caption) throw new Refused('unknown_op')
      const isOpen = asMeant(commentEnabled)
      // Anything but a clear yes or no is refused, since a guess could close the comments or open
      // them to everybody.
      if (typeof isOpen !== 'boolean') throw new Refused('invalid_request', { missing: 'commentEnabled' })
      return api.post(at`/${mediaId}`, undefined, { comment_enabled: isOpen })
    },
  },
}

/** By its `id` the account publishes and writes; the one that Instagram calls so is good for nothing but this app. */
async function ownProfile(api: Api): Promise<Record<string, unknown>> {
  const fields = 'user_id,username,name,account_type,followers_count,follows_count,media_count'
  const { user_id: id, ...profile } = recordOf(await api.get(at`/me`, { fields }))
  // `user_id` is put last under the name `id`, so it wins over an `id` that Instagram may have
  // sent along.
  return { ...profile, id }
}

function posts(answer: unknown): object {
  // The caption makes the title, or the kind of media where there is none. The username is there
  // just for tagged media, which is the one listing that asks for it.
  return listed(recordOf(answer).data, ({ caption, media_type: kind, timestamp, username, permalink: link }) => ({
    title: caption || kind,
    name: username && `by @${username}`,
    subject: textOf(timestamp).slice(0, 16).replace('T', ' '),
    link,
  }))
}

function accountFigures(api: Api, from: number, to: number): Promise<unknown> {
  // Instagram counts time in whole seconds, JavaScript in milliseconds.
  const [since, until] = [from, to].map((time) => Math.floor(time / 1000))
  // With total_value each metric comes as one sum over the whole window instead of a value for
  // each day.
  return figures(api, 'me', { metric: ofAccount, period: 'day', metric_type: 'total_value', since, until })
}

async function figures(api: Api, whose: unknown, query: Query): Promise<unknown> {
  const { data } = recordOf(await api.get(at`/${whose}/insights`, query))
  return { data: rowsOf(data).map(figure) }
}

interface Figure {
  title: unknown
  summary: unknown
}

/** What one figure comes to, in whichever of their two forms it is given. */
export function figure({ title, name, total_value: total, values }: Record<string, unknown>): Figure {
  // Values of 3 and 4 add up to 7, and one that isn't a number counts as 0.
  const sum = rowsOf(values).reduce((all, { value }) => all + (Number(value) || 0), 0)
  // The total wins wherever it is given, even when it is 0, which is why this is ?? and not ||.
  return { title: title || name, summary: recordOf(total).value ?? sum }
}
