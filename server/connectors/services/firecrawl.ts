/*
 * Reads pages, searches the web, maps a site's links and reports credits through Firecrawl's API.
 * Each operation makes one request, unwraps the answer with recordOf and passes on only a few
 * fields.
 */
import type { firecrawl as leg } from '#connectors/operations/firecrawl'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { asSignedIn } from '../named'
import { at, Refused, type Service } from '../service'
import { atMost } from '../values'

export const firecrawl: Service<typeof leg> = {
  base: 'https://api.firecrawl.dev/v2',
  headers: asSignedIn,
  ops: {
    async scrapePage(api, { url }) {
      const { data } = recordOf(await api.post(at`/scrape`, { url: textOf(url).trim(), formats: ['markdown'] }))
      const text = recordOf(data).markdown
      // A page of nothing but whitespace counts as not found, so the success state below comes
      // with text to read.
      if (typeof text !== 'string' || !text.trim()) throw new Refused('not_found')
      return { state: 'success', text }
    },
    async searchWeb(api, { query, limit }) {
      const { data } = recordOf(await api.post(at`/search`, { query, limit: atMost(limit, 5, 20) }))
      return listed(recordOf(data).web, ({ title, url, description }) => ({ title, name: url, summary: description }))
    },
    async listPages(api, { url, limit }) {
      // Here the links stand at the top of the answer, not under data as in the other operations.
      const { links } = recordOf(await api.post(at`/map`, { url: textOf(url).trim(), limit: atMost(limit, 50, 500) }))
      return listed(links, ({ title, url }) => ({ title, name: url }))
    },
    async getCredits(api) {
      const { remainingCredits } = recordOf(recordOf(await api.get(at`/team/credit-usage`)).data)
      return { remaining: remainingCredits }
    },
  },
}
