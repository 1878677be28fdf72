import type { Leg } from './leg'

export const gsheets = {
  auth: 'google',
  ops: {
    getSheet: ['r', 'View your spreadsheets', 'id*'],
    /** Without a range, all of the first tab. */
    getValues: ['r', 'View your spreadsheets', 'id*', 'range'],
    createSheet: ['w', 'Create new spreadsheets', 'title*', 'values'],
    addSheet: ['w', 'Edit spreadsheets', 'id*', 'title*', 'index', 'rowCount', 'columnCount'],
    appendValues: ['w', 'Edit spreadsheets', 'id*', 'range*', 'values*', 'valueInputOption'],
    updateValues: ['w', 'Edit spreadsheets', 'id*', 'range*', 'values*', 'valueInputOption'],
    /** Colours are written as "#ffcc00", formats as "0.00" or "yyyy-mm-dd". */
    styleSheet: ['w', 'Edit spreadsheets', 'id*', 'range*', 'bold', 'italic', 'color', 'background', 'format'],
  },
} as const satisfies Leg
