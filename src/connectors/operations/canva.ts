/*
 * Rows from which `specOf` reads the class, permission and inputs of each operation.
 */
import type { Leg } from './leg'

/**
 * Without a `destructive` list, no operation here counts as final. `createExport` is classed `r`,
 * so `isWriteOp` is false for it.
 */
export const canva = {
  auth: 'oauth',
  ops: {
    listDesigns: ['r', 'View your designs and folders', 'query'],
    getDesign: ['r', 'View your designs and folders', 'designId*'],
    listFolder: ['r', 'View your designs and folders', 'folderId'],
    createExport: ['r', 'View your designs and folders', 'designId*', 'format'],
    createDesign: ['w', 'Create designs and folders', 'title*', 'type'],
    createDesignFromBrandTemplate: ['w', 'Create designs and folders', 'brandTemplateId*', 'title', 'data'],
    importDesignFile: ['w', 'Create designs and folders', 'title*', 'content*', { upload: 1 }],
    createFolder: ['w', 'Create designs and folders', 'name*', 'parentId'],
  },
} as const satisfies Leg
