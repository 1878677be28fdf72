/*
 * Turns connector operations into calls to Figma's REST API and cuts the answers down to a few
 * fields. Operations on a file pass the given key through fileIn, so a copied link works as well
 * as a bare key, while team and project ids go into the path as they come. Answers pass through
 * recordOf before fields are taken from them.
 */
import type { figma as leg } from '#connectors/operations/figma'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { at, Refused, type Service } from '../service'
import { filled, rowsOf } from '../values'

export const figma: Service<typeof leg> = {
  base: 'https://api.figma.com/v1',
  headers: ({ key }) => ({ 'X-Figma-Token': key }),
  probe: (api) => api.get(at`/me`),
  ops: {
    /** Its pages with what lies on them. All of a large file would be more than anybody can read. */
    async getFile(api, { key }) {
      // Depth 2 stops at the pages and their direct children; what is nested inside a frame is not
      // fetched.
      const { name, lastModified, document } = recordOf(await api.get(at`/files/${fileIn(key)}`, { depth: 2 }))
      const pages = rowsOf(recordOf(document).children).map(({ name, children }) => ({
        name,
        frames: rowsOf(children).map(({ id, name }) => `${name} (${id})`),
      }))
      return { title: name, changed: lastModified, pages }
    },
    async listComponents(api, { key }) {
      const { meta } = recordOf(await api.get(at`/files/${fileIn(key)}/components`))
      return listed(recordOf(meta).components, ({ name, description, node_id: id }) => ({
        name,
        summary: description,
        id,
      }))
    },
    async exportImage(api, { key, nodeId, format }) {
      // An empty format falls back to png, and SVG goes out as svg.
      const query = { ids: nodeId, format: textOf(format).toLowerCase() || 'png' }
      const { images } = recordOf(await api.get(at`/images/${fileIn(key)}`, query))
      // The images are keyed by node id. Taking the first value spares matching the id's spelling;
      // an empty map or a null link ends as not_found.
      const [url] = Object.values(recordOf(images))
      if (!url) throw new Refused('not_found')
      return { url }
    },
    async listProjects(api, { teamId }) {
      return listed(recordOf(await api.get(at`/teams/${teamId}/projects`)).projects, ({ name }) => ({ name }))
    },
    async listFiles(api, { projectId }) {
      const { files } = recordOf(await api.get(at`/projects/${projectId}/files`))
      // The first ten characters of an ISO time are its day. The alias hides the imported path tag
      // inside this callback only.
      return listed(files, ({ name, last_modified: at, key: id }) => ({ name, summary: textOf(at).slice(0, 10), id }))
    },
    async listComments(api, { key }) {
      const { comments } = recordOf(await api.get(at`/files/${fileIn(key)}/comments`))
      const open = rowsOf(comments).filter(({ resolved_at: isDone }) => !isDone)
      return listed(open, ({ message, user }) => ({ title: message, name: recordOf(user).handle }))
    },
    async addComment(api, { key, message, replyTo }) {
      const body = filled({ message, comment_id: replyTo })
      const { id, message: said } = recordOf(await api.post(at`/files/${fileIn(key)}/comments`, body))
      return { id, message: said }
    },
  },
}

/** People copy the link, in which the key stands behind the kind of the file. */
function fileIn(given: unknown): string {
  const text = textOf(given).trim()
  // From /design/AbC123/Home it takes AbC123. Text that doesn't match is returned trimmed, as a
  // key in itself.
  return /figma\.com\/(?:file|design|board|slides|proto)\/([\w-]+)/.exec(text)?.[1] ?? text
}
