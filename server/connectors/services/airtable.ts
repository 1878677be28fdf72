/*
 * Reads and changes Airtable bases, tables and records with a bearer key. The record operations
 * build their path with inTable, and both writes build their body with change. Lists pass through
 * asRecords, while single records and the answers to changes are returned as Airtable sends them.
 */
import type { airtable as leg } from '#connectors/operations/airtable'
import { recordOf } from '#rules/record'
import { at, type Parameters, type Path, type Service } from '../service'
import { asFields, asRecords, atMost, rowsOf } from '../values'

export const airtable: Service<typeof leg> = {
  base: 'https://api.airtable.com/v0',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/meta/whoami`),
  ops: {
    async listDatabases(api) {
      const { bases } = recordOf(await api.get(at`/meta/bases`))
      return asRecords(bases, ({ name, id }) => ({ Name: name, ID: id }))
    },
    async listTables(api, { database }) {
      const { tables } = recordOf(await api.get(at`/meta/bases/${database}/tables`))
      return asRecords(tables, ({ name, id, fields }) => ({
        Name: name,
        ID: id,
        Fields: rowsOf(fields)
          .map((field) => field.name)
          .join(', '),
      }))
    },
    async listRecords(api, parameters) {
      const { view, formula, limit } = parameters
      // A view or formula that wasn't given stays undefined, and such query fields aren't sent.
      const query = { view, filterByFormula: formula, maxRecords: atMost(limit) }
      const { records } = recordOf(await api.get(inTable(parameters), query))
      return asRecords(records, withId)
    },
    getRecord: (api, parameters) => api.get(inTable(parameters, at`/${parameters.id}`)),
    createRecord: (api, parameters) => api.post(inTable(parameters), change(parameters)),
    updateRecord: (api, parameters) => api.patch(inTable(parameters, at`/${parameters.id}`), change(parameters)),
    deleteRecord: (api, parameters) => api.delete(inTable(parameters, at`/${parameters.id}`)),
  },
}

/**
 * The rest is itself made with at, so the cast holds: both halves are already encoded. An empty
 * record id is refused there, before a path to the whole table can arise.
 */
function inTable({ database, table }: Parameters, rest = ''): Path {
  return (at`/${database}/${table}` + rest) as Path
}

/** Texts are turned into whatever a field holds. */
const change = ({ values }: Parameters) => ({ fields: asFields(values, 'values'), typecast: true })

/**
 * Puts the id third, behind the first two fields. Fields Name, Status, Due come out as Name,
 * Status, ID, Due; a record with a single field gives that field and then ID, since the absent
 * second is filtered out.
 */
function withId({ id, fields }: Record<string, unknown>): Record<string, unknown> {
  const [first, second, ...rest] = Object.entries(recordOf(fields))
  return Object.fromEntries([...[first, second].filter((each) => each !== undefined), ['ID', id], ...rest])
}
