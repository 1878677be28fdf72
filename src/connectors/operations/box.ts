import type { Leg } from './leg'

/** Without a folder it is the top one. */
export const box = {
  auth: 'oauth',
  ops: {
    listFolder: ['r', 'View your files and folders', 'folderId'],
    searchFiles: ['r', 'View your files and folders', 'query*', 'file_extensions', 'type', 'offset'],
    getFile: ['r', 'View your files and folders', 'fileId*'],
    downloadFile: ['r', 'View your files and folders', 'fileId*'],
    uploadFile: ['w', 'Upload and change files', 'name*', 'content*', 'parentId', { upload: 1 }],
    createFolder: ['w', 'Upload and change files', 'name*', 'parentId'],
    renameFile: ['w', 'Upload and change files', 'fileId*', 'name*'],
    moveFile: ['w', 'Upload and change files', 'fileId*', 'parentId*'],
    createComment: ['w', 'Share files and manage comments', 'fileId*', 'message*'],
    shareFile: ['w', 'Share the files you choose', 'fileId*'],
    deleteFile: ['w', 'Delete files and folders', 'fileId*'],
    deleteFolder: ['w', 'Delete files and folders', 'folderId*', 'recursive'],
  },
  destructive: ['deleteFile', 'deleteFolder'],
} as const satisfies Leg
