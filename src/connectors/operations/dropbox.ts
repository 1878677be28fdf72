/*
 * Rows for a service where files and folders go by their path, not by an id.
 */
import type { Leg } from './leg'

/**
 * `mimeType` has no star, so it is optional. The object behind it isn't a string, by which
 * `specOf` knows an upload.
 */
export const dropbox = {
  auth: 'oauth',
  ops: {
    listFolder: ['r', 'View your files and folders', 'path'],
    searchFiles: ['r', 'View your files and folders', 'query*'],
    getFile: ['r', 'View your files and folders', 'path*'],
    downloadFile: ['r', 'View your files and folders', 'path*'],
    uploadFile: ['w', 'Upload and change files', 'path*', 'content*', 'mimeType', { upload: 1 }],
    createFolder: ['w', 'Upload and change files', 'path*'],
    moveFile: ['w', 'Upload and change files', 'fromPath*', 'toPath*'],
    shareFile: ['w', 'Share the files you choose', 'path*'],
    deleteFile: ['w', 'Delete files', 'path*'],
  },
  destructive: ['deleteFile'],
} as const satisfies Leg
