import {
  call,
  claimsGate,
  denied,
  entire,
  has,
  type Input,
  id,
  invalid,
  isPath,
  isVersion,
  missing,
  type Operation,
  plainText,
  type Result,
  ready,
  refuse,
  result,
  services,
  text,
  verifyGate,
} from '#operations/meta-sdk/frame'
import { isRecord, listOf, recordOf } from '#rules/record'

const tables = ['worker-operation-table', 'app-leg-table']

function rowFrom(entry: Input) {
  const { params, auditItemRefs, permissionText } = entry
  const row = {
    service: text(entry.service, 40),
    operation: id(entry.operation),
    method: text(entry.method, 12).toUpperCase(),
    path: entire(entry.path, 500),
    params: params ?? {},
    permissionText: plainText(permissionText, 200),
    auditItemRefs: listOf(auditItemRefs)
      .slice(0, 20)
      .map((one) => id(one, 100))
      .filter(Boolean),
  }
  const isSound =
    services.includes(row.service) &&
    row.operation !== '' &&
    ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'].includes(row.method) &&
    isPath(row.path) &&
    isRecord(row.params) &&
    text(permissionText, 200) !== '' &&
    row.auditItemRefs.length > 0
  return { row, key: `${row.service}:${row.operation}`, isSound }
}

const incomplete = (message: string, data: object) => refuse('NEEDS-BUILDER-CHECK', message, data)

interface Schema {
  schemaId: string
  apiVersion: string
  operations: ReturnType<typeof rowFrom>['row'][]
  services: string[]
  operationCount: number
  sourceOfTruth: true
}

/** The schema as it is, with every row: what an envelope shows of it is shortened. */
function readSchema(given: unknown): { schema: Schema } | { refusal: Result } {
  const { schemaId: told, apiVersion, operations } = recordOf(given)
  const schemaId = id(told, 120)
  if (!schemaId || listOf(operations).length === 0) {
    return { refusal: invalid('A named operation schema is required.') }
  }
  const seen = new Set<string>()
  const errors: string[] = []
  const rows: Schema['operations'] = []
  for (const [index, entry] of listOf(operations).entries()) {
    const read = isRecord(entry) ? rowFrom(entry) : null
    if (read?.isSound && !seen.has(read.key)) {
      seen.add(read.key)
      rows.push(read.row)
    } else errors.push(read?.key ?? `operation-${index}`)
  }
  if (errors.length > 0) {
    const message = 'The operation schema is incomplete or contains duplicates.'
    return { refusal: incomplete(message, { errors: errors.slice(0, 30) }) }
  }
  const covered = [...new Set(rows.map(({ service }) => service))]
  const missingServices = services.filter((service) => !covered.includes(service))
  if (missingServices.length > 0) {
    const message = 'The shared schema must cover WhatsApp, catalog, CAPI, Pixel and Ads reads.'
    return { refusal: incomplete(message, { missingServices }) }
  }
  const about = { services: covered, operationCount: rows.length, sourceOfTruth: true as const }
  return { schema: { schemaId, apiVersion: text(apiVersion, 40), operations: rows, ...about } }
}

export function validateMetaOperationSchemaR20(given?: unknown): Result {
  const read = readSchema(given)
  return 'refusal' in read ? read.refusal : ready('schema-valid', read.schema)
}

const generateMetaWorkerAndAppTablesR20: Operation = async (given, adapters) => {
  if (!isRecord(given)) return invalid('The canonical connector schema is required.')
  const read = readSchema(given.schema)
  if ('refusal' in read) return read.refusal
  const request = {
    targets: tables,
    sameSchemaRequired: true,
    handEditsOutsideGeneratedSubtreePreserved: true,
    noAppCredentials: true,
  }
  const absent = 'The Worker and app table generator is not connected.'
  const made = await call(adapters, 'generateMetaConnectorTables', request, absent, read)
  if (!made.ok) return made
  const { sameSchemaDigest, workerTableGenerated, appTableGenerated } = recordOf(made.data)
  if (![sameSchemaDigest, workerTableGenerated, appTableGenerated].every((one) => one === true)) {
    return incomplete('Both generated tables must attest to the same canonical schema.', recordOf(made.data))
  }
  const message = 'The generated files still need review in the target tree.'
  return result(true, 'tables-generated-pending-builder-verification', made.data, message)
}

const renderMetaCodegenTemplatesR20: Operation = async (given, adapters) => {
  const absent = 'The per-target template renderer is not connected.'
  if (!isRecord(given) || !has(adapters, 'renderMetaTemplates')) return missing(absent)
  const read = readSchema(given.schema)
  if ('refusal' in read) return read.refusal
  const outputTargets = ['worker-js', 'app-js'].map((id) => ({ id, template: `${id}-template` }))
  const request = { outputTargets, sharedSchemaDigest: true, noExternalTemplateFetch: true }
  return call(adapters, 'renderMetaTemplates', request, absent, read)
}

const pinMetaGraphApiVersionR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const apiVersion = text(input.apiVersion, 40)
  if (!isVersion(apiVersion)) return invalid('Use a version in the form vNN.N.')
  if (!isRecord(input.schema)) {
    return missing('The connector operation schema is required before setting its API version.')
  }
  const read = readSchema({ ...input.schema, apiVersion })
  if ('refusal' in read) return read.refusal
  const request = { apiVersion, target: 'connector-schema-only', doNotTouchAppVersionPins: true }
  const absent = 'The connector schema version editor is not connected.'
  // As it was supplied: a parameter called "email" belongs to the table.
  const fixed = { schema: { ...input.schema, apiVersion } }
  return call(adapters, 'updateMetaSchemaVersion', request, absent, fixed)
}

const diffMetaGeneratedTablesR20: Operation = async (given, adapters) => {
  if (!claimsGate(given, adapters)) {
    return denied('Table drift checks can run only inside the verified build gate.')
  }
  const gate = await verifyGate(adapters)
  if (!gate.ok) return gate
  const request = { schemaId: id(recordOf(given).schemaId, 120), tables, compareAgainstLive: true }
  const found = await call(adapters, 'diffMetaConnectorTables', request)
  if (!found.ok) return found
  const { drift } = recordOf(found.data)
  if (drift === false) {
    const data = { drift, gateFailureReported: false }
    return result(true, 'no-drift', data, 'The generated connector tables match.')
  }
  if (drift !== true) return incomplete('The connector tables could not be compared.', {})
  const reason = 'Generated Worker and app operation tables differ.'
  await call(adapters, 'reportBuilderGateFailure', { lane: 'meta-codegen-drift', status: 'failed', reason })
  const message = 'The connector tables do not match. The build gate must fail.'
  return refuse('drift-detected', message, { drift, gateFailureReported: true })
}

const cleanupGeneratedMetaSourceR20: Operation = async (given, adapters) => {
  const sourceRoot = entire(recordOf(given).generatedSourceRoot, 300)
  if (!sourceRoot || !claimsGate(given, adapters)) {
    return denied('Cleanup requires a verified builder action and a confirmed generated source folder.')
  }
  const gate = await verifyGate(adapters)
  if (!gate.ok) return gate
  const root = await call(adapters, 'verifyGeneratedMetaSourceRoot', { sourceRoot, generatedOnly: true })
  if (!root.ok || recordOf(root.data).generatedOnly !== true) {
    return missing('The generated source folder could not be verified.')
  }
  return call(adapters, 'cleanupGeneratedMetaSource', {
    sourceRoot,
    preserveGitConfig: true,
    preserveHandEditsOutsideRoot: true,
    cleanupMode: '-c',
    dryRun: recordOf(given).dryRun !== false,
  })
}

export const schemas = {
  validateMetaOperationSchemaR20,
  generateMetaWorkerAndAppTablesR20,
  diffMetaGeneratedTablesR20,
  renderMetaCodegenTemplatesR20,
  pinMetaGraphApiVersionR20,
  cleanupGeneratedMetaSourceR20,
}
