/*
 * Reads the user's Threads profile, posts, replies and figures. Requests go through read, which
 * adds the token to the query, so the headers stay empty. Posts pass through linked to get their
 * link under a common name, and figures through the mapping that Instagram uses as well.
 */
import type { threads as leg } from '#connectors/operations/threads'
import { recordOf } from '#rules/record'
import { metaCode } from '../meta'
import { type Api, at, type Path, type Query, type Service } from '../service'
import { rowsOf } from '../values'
import { figure } from './instagram'

const post = 'id,text,timestamp,permalink,media_type'

export const threads: Service<typeof leg> = {
  base: 'https://graph.threads.net/v1.0',
  headers: () => ({}),
  codeOf: metaCode,
  probe: (api) => read(api, at`/me`, { fields: 'id' }),
  ops: {
    async getProfile(api) {
      // Both are asked at once, but only a failed profile fails the call. Without insights the
      // result just lacks followers_count.
      const [profile, figures] = await Promise.all([
        read(api, at`/me`, { fields: 'id,username,name,threads_biography' }),
        // A token may open the profile alone.
        read(api, at`/me/threads_insights`, { metric: 'followers_count' }).catch(() => null),
      ])
      const [followers] = rowsOf(recordOf(figures).data).map(figure)
      return { ...recordOf(profile), ...(followers && { followers_count: followers.summary }) }
    },
    async getThreads(api, { postId }) {
      // Without a post, ten of the user's own are listed. With one, the post and its replies are
      // fetched together, and the replies also name who wrote them.
      if (!postId) return { threads: linked(await read(api, at`/me/threads`, { fields: post, limit: 10 })) }
      const [thread, replies] = await Promise.all([
        read(api, at`/${postId}`, { fields: post }),
        read(api, at`/${postId}/replies`, { fields: `${post},username` }),
      ])
      return { post: thread, replies: linked(replies) }
    },
    async getInsights(api, { postId }) {
      // The number of followers belongs to the account, so it is asked for only when no post is
      // given.
      const figures = postId
        ? read(api, at`/${postId}/insights`, { metric: 'views,likes,replies,reposts,quotes' })
        : read(api, at`/me/threads_insights`, { metric: 'views,likes,replies,reposts,quotes,followers_count' })
      return { data: rowsOf(recordOf(await figures).data).map(figure) }
    },
  },
}

/**
 * Moves permalink to link and keeps the other fields as they are.
 */
const linked = (answer: unknown) =>
  rowsOf(recordOf(answer).data).map(({ permalink: link, ...thread }) => ({ ...thread, link }))

/** Threads takes its token in the address. */
function read(api: Api, path: Path, query: Query): Promise<unknown> {
  // The token comes last, so nothing in the query can replace it.
  return api.get(path, { ...query, access_token: api.credential.key })
}
