import type { Leg } from './leg'

/**
 * `content` is text. Bytes travel as Base64, with "base64" as their `encoding`: nobody could tell the one from the other
 * by looking at it. Documents, spreadsheets and presentations of Google are no files, and are never taken for any.
 */
export const gdrive = {
  auth: 'google',
  ops: {
    /** Plain words, or Drive's own form, as in "name = 'Taxes' and trashed = false". */
    searchFiles: ['r', 'View and download your files', 'q*'],
    listFiles: ['r', 'View and download your files', 'folderId'],
    getFile: ['r', 'View and download your files', 'id*'],
    downloadFile: ['r', 'View and download your files', 'id*'],
    createFolder: ['w', 'Upload and create new files', 'name*', 'parents'],
    uploadFile: ['w', 'Upload and create new files', 'name*', 'content*', 'mimeType', 'parents', 'encoding'],
    copyFile: ['w', 'Upload and create new files', 'id*', 'name*', 'parents'],
    replaceFile: ['w', 'Edit files you open with Vexora', 'id*', 'content*', 'mimeType', 'encoding'],
    renameFile: ['w', 'Edit files you open with Vexora', 'id*', 'name*'],
    trashFile: ['w', 'Move files to the trash', 'id*'],
  },
} as const satisfies Leg
