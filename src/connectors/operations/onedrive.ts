/*
 * Lists, finds, uploads and shares files after a Microsoft sign-in. The `{ upload: 1 }` that ends
 * `uploadFile` is a mark and no parameter, unlike the strings before it.
 */
import type { Leg } from './leg'

export const onedrive = {
  auth: 'microsoft',
  ops: {
    listFiles: ['r', 'View and download your files', '$top'],
    searchFiles: ['r', 'View and download your files', 'query*'],
    getFile: ['r', 'View and download your files', 'id*'],
    uploadFile: ['w', 'Upload and create new files', 'name*', 'content*', 'mimeType', { upload: 1 }],
    createFolder: ['w', 'Upload and create new files', 'name*'],
    shareFile: ['w', 'Share the files you choose', 'id*', 'type', 'scope'],
    listRecent: ['r', 'See activity on your files', '$top'],
  },
} as const satisfies Leg
