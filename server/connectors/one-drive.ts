import { asNumber, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { allValues, askGraph, doubled } from './graph'
import { type Api, at, inFolders, type Parameters, type Path, Refused, type SentFile } from './service'
import { filled } from './values'

/** Without the address that opens the file for anybody who has it. */
const shown = { $select: 'id,name,size,webUrl,lastModifiedDateTime,file,folder,parentReference' }
/** A file that is already there is never written over. */
const besides = { '@microsoft.graph.conflictBehavior': 'rename' }

/** What can be done in a drive of Microsoft's, whosever it is. `root` leads to it. */
export function driveAt(root: (asked: Parameters) => Path) {
  const path = (asked: Parameters, rest: Path) => `${root(asked)}${rest}` as Path
  const list = async (api: Api, where: Path, query: object, $top?: unknown) => {
    const most = asNumber($top)
    return {
      value: await allValues(api, where, { ...shown, ...query, $top: Math.min(most || 200, 200) }, most || 1000),
    }
  }
  return {
    listFiles: (api: Api, asked: Parameters) => list(api, path(asked, at`/root/children`), {}, asked.$top),
    searchFiles: (api: Api, asked: Parameters) =>
      list(api, path(asked, at`/root/search(q='${doubled(asked.query)}')`), {}, 50),
    getFile: (api: Api, asked: Parameters) => api.get(path(asked, at`/items/${asked.id}`), shown),
    async uploadFile(api: Api, asked: Parameters, file?: SentFile) {
      const answer = await askGraph(api, path(asked, at`/root:${inFolders(asked.name)}:/content`), {
        method: 'PUT',
        query: besides,
        headers: { 'Content-Type': textOf(asked.mimeType) || file?.type || 'application/octet-stream' },
        body: file?.bytes ?? Buffer.alloc(0),
      })
      const { '@microsoft.graph.downloadUrl': _, ...made } = answer
      return made
    },
    createFolder: (api: Api, asked: Parameters) =>
      api.post(path(asked, at`/root/children`), { name: asked.name, folder: {}, ...besides }),
    shareFile: (api: Api, asked: Parameters) =>
      api.post(
        path(asked, at`/items/${asked.id}/createLink`),
        filled({ type: asked.type || 'view', scope: asked.scope }),
      ),
    /** Microsoft is giving up its own list of them; then it is what has changed last at the top of the drive. */
    async listRecent(api: Api, asked: Parameters) {
      const most = asNumber(asked.$top) || 25
      const told = await list(api, path(asked, at`/recent`), {}, most).catch((error: unknown) => {
        if (error instanceof Refused && !['token_invalid', 'scope_missing'].includes(error.code)) return { value: [] }
        throw error
      })
      if (told.value.length > 0) return told
      const all = await list(api, path(asked, at`/root/children`), { $orderby: 'lastModifiedDateTime desc' })
      return { value: all.value.filter((item) => recordOf(item).file).slice(0, most) }
    },
  }
}
