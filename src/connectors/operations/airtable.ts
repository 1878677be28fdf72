import type { Leg } from './leg'

/** A table goes by its name or its id, a database by its id, as `listDatabases` tells them. */
export const airtable = {
  auth: 'apikey',
  keyHint:
    'A personal access token from airtable.com/create/tokens, with the scopes data.records:read, data.records:write and schema.bases:read.',
  destructive: ['deleteRecord'],
  ops: {
    listDatabases: ['r', 'View your tables and records'],
    listTables: ['r', 'View your tables and records', 'database*'],
    listRecords: ['r', 'View your tables and records', 'database*', 'table*', 'view', 'formula', 'limit'],
    getRecord: ['r', 'View your tables and records', 'database*', 'table*', 'id*'],
    createRecord: ['w', 'Create and edit records', 'database*', 'table*', 'values*'],
    updateRecord: ['w', 'Create and edit records', 'database*', 'table*', 'id*', 'values*'],
    deleteRecord: ['w', 'Delete records', 'database*', 'table*', 'id*'],
  },
} as const satisfies Leg
