import type { Leg } from './leg'

/** A file is named by its link or its key. */
export const figma = {
  auth: 'apikey',
  keyHint: 'A personal access token from Figma → Settings → Security, with access to your profile, files and comments.',
  ops: {
    getFile: ['r', 'View your design files', 'key*'],
    listComponents: ['r', 'View your design files', 'key*'],
    exportImage: ['r', 'View your design files', 'key*', 'nodeId*', 'format'],
    listProjects: ['r', 'View your design files', 'teamId*'],
    listFiles: ['r', 'View your design files', 'projectId*'],
    listComments: ['r', 'View comments', 'key*'],
    addComment: ['w', 'Comment on your files', 'key*', 'message*', 'replyTo'],
  },
} as const satisfies Leg
