/*
 * Answers the Google Sheets operations by turning loosely typed arguments into calls of the v4
 * REST API. Cell values are read and written through the values paths, while new tabs and looks go
 * out as a batchUpdate with one request in it. Styling addresses a tab by its numeric id and cells
 * by index, so the tabs are read first and the A1 range is translated against them. Missing rows
 * or missing looks are refused before anything is sent.
 */
import type { gsheets as leg } from '#connectors/operations/gsheets'
import { asNumber, isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { idIn } from '../drive'
import { asSignedIn } from '../named'
import { type Api, afterChange, at, Refused, type Service } from '../service'
import { asFlag, listIn, wanted } from '../values'

/**
 * This mask keeps cell contents out of the answer. Reading and creating share it, so both return
 * the same shape, and tabsOf and createSheet rely on the sheet properties and the id being in it.
 */
const shown = 'spreadsheetId,spreadsheetUrl,properties(title,locale,timeZone),sheets/properties'

const read = async (api: Api, id: unknown) => recordOf(await api.get(at`/spreadsheets/${idIn(id)}`, { fields: shown }))
/**
 * The order is Google's own, so the first element is the tab that getValues and cellsOf fall back
 * on.
 */
const tabsOf = (spreadsheet: Record<string, unknown>) =>
  listOf(spreadsheet.sheets).map((sheet) => recordOf(recordOf(sheet).properties))

const change = (api: Api, id: unknown, request: object) =>
  api.post(at`/spreadsheets/${idIn(id)}:batchUpdate`, { requests: [request] })

/** "2026-05-01" becomes a date and "=A1*2" a formula, as if somebody had typed it there. */
const asTyped = (option: unknown) => ({ valueInputOption: textOf(option) || 'USER_ENTERED' })

export const gsheets: Service<typeof leg> = {
  base: 'https://sheets.googleapis.com/v4',
  headers: asSignedIn,
  ops: {
    getSheet: (api, { id }) => read(api, id),
    async getValues(api, { id, range }) {
      // A tab's title alone is a valid range and means the whole tab. The extra read of the
      // spreadsheet happens only when no range was given.
      const from = textOf(range) || quotedTab(textOf(tabsOf(await read(api, id))[0]?.title))
      // Google leaves the values out where there are none.
      return { values: [], ...recordOf(await api.get(at`/spreadsheets/${idIn(id)}/values/${from}`)) }
    },
    async createSheet(api, { title, values }) {
      const made = recordOf(await api.post(at`/spreadsheets`, { properties: { title } }, { fields: shown }))
      const rows = rowsOf(values)
      if (rows.length > 0) {
        // A single cell as range is just the starting corner, from which the rows spread to the
        // right and down.
        const range = at`/spreadsheets/${made.spreadsheetId}/values/${'A1'}`
        // By now the spreadsheet exists, so if this write fails, an empty one remains.
        await afterChange(api.put(range, { values: rows }, asTyped('')))
      }
      return made
    },
    addSheet: (api, { id, title, index, rowCount, columnCount }) => {
      const gridProperties = { rowCount: asNumber(rowCount), columnCount: asNumber(columnCount) }
      return change(api, id, { addSheet: { properties: { title, index: asNumber(index), gridProperties } } })
    },
    // The range serves to find a table, and the rows go in after it. With INSERT_ROWS new rows are
    // made for them, so that whatever stands below is pushed down and not overwritten.
    appendValues: (api, { id, range, values, valueInputOption }) =>
      api.post(
        at`/spreadsheets/${idIn(id)}/values/${range}:append`,
        { values: neededRows(values) },
        { ...asTyped(valueInputOption), insertDataOption: 'INSERT_ROWS' },
      ),
    updateValues: (api, { id, range, values, valueInputOption }) =>
      api.put(at`/spreadsheets/${idIn(id)}/values/${range}`, { values: neededRows(values) }, asTyped(valueInputOption)),
    async styleSheet(api, { id, range, bold, italic, color, background, format }) {
      // An option that wasn't given must not become a key at all, since the mask below is built
      // from the keys. Spreading an empty string adds none.
      const text = {
        ...(textOf(bold) && { bold: asFlag(bold) }),
        ...(textOf(italic) && { italic: asFlag(italic) }),
        ...(textOf(color) && { foregroundColorStyle: colour(color) }),
      }
      const looks = {
        ...(textOf(background) && { backgroundColorStyle: colour(background) }),
        ...(textOf(format) && { numberFormat: formatOf(textOf(format)) }),
      }
      // Bold and a background give "textFormat.bold" and "backgroundColorStyle". Text looks are
      // named one level deeper, since naming the whole of textFormat would reset the italics and
      // colours that nobody mentioned.
      const names = [...Object.keys(text).map((name) => `textFormat.${name}`), ...Object.keys(looks)]
      if (names.length === 0) throw wanted('what the cells should look like')
      return change(api, id, {
        repeatCell: {
          range: cellsOf(textOf(range), tabsOf(await read(api, id))),
          cell: { userEnteredFormat: { ...looks, textFormat: text } },
          // Only these are changed.
          fields: names.map((name) => `userEnteredFormat.${name}`).join(),
        },
      })
    },
  },
}

/** Rows of cells. A row that is a single value, or a record, has its values as cells. */
function rowsOf(values: unknown): unknown[][] {
  // The values 5 and {a: 1, b: 2} become the rows [5] and [1, 2]. The keys of a record are
  // dropped, and their order decides the columns.
  return listIn(values).map((row) => (Array.isArray(row) ? row : isRecord(row) ? Object.values(row) : [row]))
}

/**
 * Appending and updating make no sense without rows, whereas createSheet takes their absence for
 * an empty spreadsheet and so calls rowsOf itself.
 */
function neededRows(values: unknown): unknown[][] {
  const rows = rowsOf(values)
  if (rows.length === 0) throw wanted('the rows')
  return rows
}

/**
 * Google counts each part of a colour from 0 to 1: "#ffcc00" gives 255/255 = 1, 204/255 = 0.8 and
 * 0. The sign in front may be missing, but short forms of three digits are refused.
 */
function colour(value: unknown) {
  const [, hex] = /^#?([\da-f]{6})$/i.exec(textOf(value).trim()) ?? []
  if (!hex) throw wanted('a colour such as #ffcc00')
  const [red, green, blue] = [0, 2, 4].map((from) => Number.parseInt(hex.slice(from, from + 2), 16) / 255)
  return { rgbColor: { red, green, blue } }
}

/** What stands in quotes is shown as it is, and says nothing of the kind. */
function formatOf(pattern: string) {
  // "yyyy-mm-dd" is a date. In '0.00 "days"' the quoted word goes first, and without its d, y and
  // s what is left is a number.
  return { type: /[dyhs]/i.test(pattern.replace(/"[^"]*"/g, '')) ? 'DATE_TIME' : 'NUMBER', pattern }
}

/**
 * Inside a quoted tab name an apostrophe is written twice: Bob's becomes 'Bob''s'. cellsOf undoes
 * the same.
 */
const quotedTab = (title: string) => `'${title.replaceAll("'", "''")}'`

/** "Plans!B2:C5" as counted from zero, with its end just behind. Without a tab, the first one; "B:C" and "2:5" go all through. */
function cellsOf(range: string, tabs: Record<string, unknown>[]) {
  // "Plans!B2:C5" gives the name Plans and the cells B2:C5. A bare "B2" also lands in the place of
  // the name, as it can't be told from a title yet.
  const [, quoted, plain, cells = ''] = /^(?:'((?:[^']|'')+)'|([^'!:]+))(?:!(.+))?$/.exec(range.trim()) ?? []
  const name = quoted?.replaceAll("''", "'") ?? plain
  // The tabs decide: if one is titled like the name, it is that tab, even if the title looks like
  // a cell. Otherwise the whole range is read as cells.
  const named = tabs.find(({ title }) => title === name)
  const rest = named ? cells : range
  const corners = /^([A-Z]*)(\d*)(?::([A-Z]*)(\d*))?$/.exec(rest.toUpperCase().replaceAll('$', ''))
  // A range that names an unknown tab is refused, so that the looks don't end up on the first tab
  // instead.
  if (!corners || (!named && range.includes('!'))) throw new Refused('not_found', { detail: `no cells ${range}` })
  // The defaults apply where there is no colon, so "B2" ends at B2 itself. In "B:C" the rows are
  // empty texts, not undefined, and stay empty.
  const [, left, top, right = left, bottom = top] = corners
  // B2:C5 comes to columns 1 to 3 and rows 1 to 5, the ends being exclusive. A side that is empty
  // is left out, which Google reads as unbounded, so a tab's name alone covers the whole tab.
  return {
    sheetId: (named ?? tabs[0])?.sheetId ?? 0,
    ...(left && { startColumnIndex: column(left) - 1 }),
    ...(right && { endColumnIndex: column(right) }),
    ...(top && { startRowIndex: Number(top) - 1 }),
    ...(bottom && { endRowIndex: Number(bottom) }),
  }
}

/**
 * Counts in base 26 with A as 1: B is 2, Z is 26 and AA is 1 * 26 + 1 = 27. The start takes one
 * off to count from zero, while the exclusive end uses the number as it is.
 */
const column = (letters: string) => [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0)
