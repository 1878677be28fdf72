/*
 * Maps a set of operations onto Canva's REST API and cuts the answers down to a few fields. Lists
 * go through `listed` and single designs through `whole`. Exports, template fills and imports
 * start a job instead of answering at once, so their first answer is handed to `finished`, which
 * asks for the job again until it has left `in_progress`. It throws `Refused` unless the job ended
 * in `success`.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { canva as leg } from '#connectors/operations/canva'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { asSignedIn } from '../named'
import { type Api, at, type Path, Refused, type Service } from '../service'
import { answerIn, asFields, filled } from '../values'

const kinds = ['presentation', 'doc', 'whiteboard']
/** Canva works on files for a while, and is then asked again. */
const between = 1500

export const canva: Service<typeof leg> = {
  base: 'https://api.canva.com/rest/v1',
  headers: asSignedIn,
  ops: {
    async listDesigns(api, { query }) {
      const { items } = recordOf(await api.get(at`/designs`, { query }))
      return listed(items, ({ title }) => ({ title: title || 'Untitled' }))
    },
    getDesign: async (api, { designId }) => whole(recordOf(await api.get(at`/designs/${designId}`)).design),
    async listFolder(api, { folderId }) {
      const { items } = recordOf(await api.get(at`/folders/${folderId || 'root'}/items`))
      return listed(items, ({ type, folder, design, image }) => {
        // An entry keeps its details under a key named after its kind. Folders carry a `name` and
        // designs a `title`, so both are tried before "Untitled".
        const { name, title, id } = recordOf(folder ?? design ?? image)
        return { title: name || title || 'Untitled', subject: type, id }
      })
    },
    async createExport(api, { designId: design_id, format }) {
      // " PNG " is sent as "png", and a blank format as "pdf".
      const type = textOf(format).trim().toLowerCase() || 'pdf'
      // Spreading `false` adds nothing, so `quality` goes along with jpg alone.
      const wanted = { type, ...(type === 'jpg' && { quality: 90 }) }
      const { urls } = await finished(
        api,
        await api.post(at`/exports`, { design_id, format: wanted }),
        (id) => at`/exports/${id}`,
      )
      return { urls }
    },
    async createDesign(api, { title, type }) {
      // "Doc " finds "doc", while a kind that is not listed, such as "poster", becomes a
      // presentation.
      const name = kinds.find((kind) => kind === textOf(type).trim().toLowerCase()) ?? 'presentation'
      return whole(recordOf(await api.post(at`/designs`, { title, design_type: { type: 'preset', name } })).design)
    },
    /** A template of the user's company, with its fields filled in. */
    async createDesignFromBrandTemplate(api, { brandTemplateId, title, data }) {
      const wanted = filled({ brand_template_id: brandTemplateId, title, data: data ? asFields(data, 'data') : {} })
      const { result } = await finished(api, await api.post(at`/autofills`, wanted), (id) => at`/autofills/${id}`)
      return whole(recordOf(result).design)
    },
    async importDesignFile(api, { title }, file) {
      // The title travels inside a header, which cannot carry arbitrary letters, so it is sent as
      // base64.
      const about = filled({ title_base64: Buffer.from(textOf(title)).toString('base64'), mime_type: file!.type })
      const begun = await api.send(at`/imports`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/octet-stream', 'Import-Metadata': JSON.stringify(about) },
        body: file!.bytes,
      })
      // `send` is used for its own headers and raw bytes, so its answer has to pass through
      // `answerIn` before the job can be found in it.
      const { result } = await finished(api, answerIn(begun), (id) => at`/imports/${id}`)
      const { designs } = recordOf(result)
      // An import can yield several designs, of which the first is told.
      return whole(Array.isArray(designs) ? designs[0] : null)
    },
    async createFolder(api, { name, parentId }) {
      const { folder } = recordOf(await api.post(at`/folders`, { name, parent_folder_id: parentId || 'root' }))
      return { id: recordOf(folder).id, name: recordOf(folder).name }
    },
  },
}

/** Ends with the time that the operation has: then a request gets no answer. */
async function finished(api: Api, begun: unknown, path: (id: unknown) => Path): Promise<Record<string, unknown>> {
  // The first answer already holds the job, so one that is done at once costs no pause and no
  // second request.
  let job = recordOf(recordOf(begun).job)
  while (job.status === 'in_progress') {
    await pause(between)
    job = recordOf(recordOf(await api.get(path(job.id))).job)
  }
  if (job.status === 'success') return job
  throw new Refused('provider_refused', { detail: textOf(recordOf(job.error).message).slice(0, 300) })
}

function whole(found: unknown): object {
  const { id, title, urls, url } = recordOf(found)
  // The link for editing is preferred, with the plain `url` as the fallback.
  return filled({ title, url: recordOf(urls).edit_url ?? url, id })
}
