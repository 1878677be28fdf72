/*
 * Describes the SharePoint operations as constant data under the `microsoft` sign-in. Every
 * operation but `listSites` takes a `siteId*`, so listing the sites comes before the rest.
 */
import type { Leg } from './leg'

export const sharepoint = {
  auth: 'microsoft',
  ops: {
    listSites: ['r', 'View your sites and documents', 'search'],
    listFiles: ['r', 'View your sites and documents', 'siteId*', '$top'],
    searchFiles: ['r', 'View your sites and documents', 'siteId*', 'query*'],
    getFile: ['r', 'View your sites and documents', 'siteId*', 'id*'],
    uploadFile: ['w', 'Upload and edit documents', 'siteId*', 'name*', 'content*', 'mimeType', { upload: 1 }],
    shareFile: ['w', 'Share the files you choose', 'siteId*', 'id*', 'type', 'scope'],
  },
} as const satisfies Leg
