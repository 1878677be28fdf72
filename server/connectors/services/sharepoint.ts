/*
 * Lists SharePoint sites through Graph and works with the files of one site's drive. driveAt makes
 * the file operations and works out the drive from the siteId of the call, so only the site search
 * is written here.
 */
import type { sharepoint as leg } from '#connectors/operations/sharepoint'
import { graphBase } from '../graph'
import { asSignedIn } from '../named'
import { driveAt } from '../one-drive'
import { at, type Service } from '../service'

const { listFiles, searchFiles, getFile, uploadFile, shareFile } = driveAt(({ siteId }) => at`/sites/${siteId}/drive`)

export const sharepoint: Service<typeof leg> = {
  base: graphBase,
  headers: asSignedIn,
  ops: {
    /** Without words, all that the user may see. */
    listSites: (api, { search }) =>
      api.get(at`/sites`, { search: search || '*', $select: 'id,name,displayName,webUrl' }),
    listFiles,
    searchFiles,
    getFile,
    uploadFile,
    shareFile,
  },
  largestFile: 4_000_000,
}
