/*
 * Turns memory samples that the caller supplies into leak reports; it takes no measurements
 * itself. The analysers read a limited number of entries, answer `missing` when too few are left,
 * bring the fields into a fixed form and return what stands out. The filter and the graph view
 * instead reshape findings and nodes that were collected earlier. The scenario runner, the gate
 * lane and the skill listing are the parts that reach outside, through adapters or a sibling
 * library.
 */
import {
  amount,
  clone,
  counted,
  first,
  gateRow,
  type Input,
  id,
  invalid,
  list,
  missing,
  type Operation,
  ready,
  records,
  row,
  stableId,
  text,
  tooMany,
} from '#operations/eval/frame'
import { siblingOf } from '#operations/kit/adapters'
import { type Given, numberFrom } from '#operations/kit/read'
import { McpCoreR5 } from '#operations/mcp-r5/library'
import { recordOf } from '#rules/record'

/**
 * The status follows from the same list that is returned, so the two can't disagree.
 */
const found = (findings: readonly unknown[]): string => (findings.length > 0 ? 'FINDINGS' : 'CLEAR')
/**
 * Expects rows whose bytes have already been through `amount`. On raw records a text value would
 * be joined to the sum instead of added.
 */
const sumOf = (rows: readonly { retainedBytes: number }[]): number =>
  rows.reduce((sum, { retainedBytes }) => sum + retainedBytes, 0)

/**
 * The total covers just the rows read, at most 1000, and adds them as they are. If the bytes of
 * one object are already included in those of another, they count twice.
 */
function buildRetainerTraceReportR18(given?: Given<'retainers'>) {
  const retainers = records(recordOf(given).retainers, 1000)
    .map((one) => ({
      objectId: id(one.objectId),
      type: text(one.type, 100),
      retainedBytes: amount(one.retainedBytes),
      retainedBy: list(one.retainedBy, 30).map((name) => text(name, 160)),
      path: text(one.path, 400),
    }))
    .sort((one, other) => other.retainedBytes - one.retainedBytes)
  if (retainers.length === 0) return missing('A retainer sample is needed to build this report.')
  return ready({ totalRetainedBytes: sumOf(retainers), retainers })
}

function detectDetachedDomNodesR18(given?: Given<'nodes'>) {
  const nodes = records(recordOf(given).nodes, 2000)
  if (nodes.length === 0) return missing('A DOM-node sample is required.')
  // Only an explicit `isConnected: false` counts; a node that doesn't say is passed over. It must
  // also be held by something: with 0 bytes it is left out, unless `retained` is true, and then it
  // is listed with 0 bytes.
  const detached = nodes
    .filter(
      ({ isConnected, retainedBytes, retained }) =>
        isConnected === false && (amount(retainedBytes) > 0 || retained === true),
    )
    .map(({ id: told, tag, owner, retainedBytes }) => ({
      id: id(told),
      tag: text(tag, 40),
      owner: text(owner, 120),
      retainedBytes: amount(retainedBytes),
    }))
  return ready({ detached, inspected: nodes.length }, found(detached))
}

function analyseUnboundObjectsR18(given?: Given<'objects'>) {
  const objects = records(recordOf(given).objects, 2000)
  if (objects.length === 0) return missing('An object-retention sample is required.')
  // Only an explicit false is a finding, so an object whose bindings are unknown is not reported.
  // When both bindings are false, `missingBinding` names the owner alone.
  const findings = objects
    .filter(({ ownerBound, releaseHandlerBound }) => ownerBound === false || releaseHandlerBound === false)
    .map((one) => ({
      id: id(one.id),
      type: text(one.type, 100),
      missingBinding: one.ownerBound === false ? 'owner' : 'release handler',
      retainedBytes: amount(one.retainedBytes),
    }))
  return ready({ findings, inspected: objects.length }, found(findings))
}

/** How often and how long; never what they say. */
function analyseDuplicatedStringsR18(given?: Given<'strings'>) {
  // An entry may be a plain string or a record with a `value`. Anything else, and the empty
  // string, is dropped before counting, so it is missing from `inspected` too.
  const strings = list(recordOf(given).strings, 5000)
    .map((entry) => (typeof entry === 'string' ? entry : recordOf(entry).value))
    .filter((entry): entry is string => typeof entry === 'string' && entry !== '')
  if (strings.length === 0) return missing('A string inventory is required.')
  // Entries are compared as `text` returns them, and `length` is measured on that form. For `a`,
  // `a`, `b` there is one row, with length 1 and count 2, while `inspected` is 3.
  const duplicates = counted(strings.map((entry) => text(entry)))
    .filter(([, count]) => count > 1)
    .map(([entry, count]) => ({ id: stableId(entry), length: entry.length, count }))
    .sort((one, other) => other.count - one.count)
  return ready({ duplicates, inspected: strings.length }, found(duplicates))
}

/** From the first measure to the last, whatever lay between. */
function runInAppMemoryWatchdogR18(given?: Given<'samples' | 'growthThresholdBytes'>) {
  const input = recordOf(given)
  // A sample without a readable time gets 0 and is then dropped, as it could not be put in order.
  // The sort is needed because the first and last places are taken as earliest and latest,
  // whatever order the caller used.
  const samples = records(input.samples, 1000)
    .map(({ at, usedBytes }) => ({ at: numberFrom(at) || 0, usedBytes: amount(usedBytes) }))
    .filter(({ at }) => at > 0)
    .sort((one, other) => one.at - other.at)
  const [earliest, latest] = [samples[0], samples.at(-1)]
  // A single sample would be both earliest and latest and show a growth of 0, which would look
  // like a healthy result.
  if (!earliest || !latest || samples.length < 2) return missing('Two or more memory samples are required.')
  const growthBytes = latest.usedBytes - earliest.usedBytes
  const thresholdBytes = amount(input.growthThresholdBytes)
  // Without a threshold there is no warning, however large the growth. For readings of 100, 180
  // and 160 the growth is 60: a threshold of 50 warns, one of 60 does not, and the peak of 180
  // plays no part.
  const warning = thresholdBytes > 0 && growthBytes > thresholdBytes
  const growth = { samples: samples.length, growthBytes, thresholdBytes, warning }
  return ready(growth, warning ? 'FINDINGS' : 'READY')
}

/** What a filter doesn't say is null; what it says may still come down to an empty text. */
const filterFrom = ({ kind, excludeId, contains }: Input) => ({
  kind: kind ? text(kind, 80) : null,
  excludeId: excludeId ? id(excludeId) : null,
  contains: contains ? text(contains, 120).toLowerCase() : null,
})

/**
 * One matching filter is enough. Within a filter the kind must agree if it is given, and then
 * either the ID or the contained text must match. A filter that gives only a kind therefore
 * removes nothing.
 */
function isFiltered(finding: Input, filters: readonly ReturnType<typeof filterFrom>[]): boolean {
  const [own, kind] = [id(finding.id), text(finding.kind, 80)]
  // The first of the three that is filled in is searched, so a path is not looked at when there is
  // a label. Both sides are lower-cased: `Modal` in a filter finds `modal root`.
  const told = text(finding.label || finding.path || finding.type, 500).toLowerCase()
  return filters.some(
    (filter) =>
      (filter.kind ?? kind) === kind &&
      (filter.excludeId === own || (filter.contains !== null && told.includes(filter.contains))),
  )
}

function applyCustomLeakFilterR18(given?: Given<'findings' | 'leakFilter'>) {
  const input = recordOf(given)
  // An empty list is accepted and gives an empty result; only an absent or wrongly shaped one is
  // refused.
  if (!Array.isArray(input.findings)) return invalid('A findings list is required.')
  const all = records(input.findings, 2000)
  const filters = records(input.leakFilter, 100).map(filterFrom)
  // What remains is returned as it was read, not in a reduced form. `filteredCount` is taken
  // against `all`, so entries past the limit of 2000 are not counted as filtered.
  const findings = all.filter((finding) => !isFiltered(finding, filters))
  return ready({ findings, filteredCount: all.length - findings.length })
}

function buildRidOruzVisualLeakViewR18(given?: Given<'nodes' | 'edges'>) {
  const input = recordOf(given)
  const nodes = records(input.nodes, 1000)
    .map((node) => ({
      id: id(node.id),
      label: text(node.label || node.type, 100),
      retainedBytes: amount(node.retainedBytes),
      kind: text(node.kind, 40),
    }))
    .filter((node) => node.id)
  if (nodes.length === 0) return missing('A leak graph sample is required.')
  // Built from the nodes that were kept, so each edge in the view has both its ends there. With
  // nodes a and b, an edge from a to c is dropped.
  const known = new Set(nodes.map((node) => node.id))
  const edges = records(input.edges, 3000)
    .map(({ from, to, label }) => ({ from: id(from), to: id(to), label: text(label, 80) }))
    .filter(({ from, to }) => known.has(from) && known.has(to))
  return ready({ view: { nodes, edges, totalRetainedBytes: sumOf(nodes) } })
}

/** Listed for the builder, and not installed: there is no verified place to install from. */
const buildLeakFixSkillsForBuilderR18: Operation<'skillNames'> = async (given, adapters) => {
  const library = siblingOf(adapters, 'mcpCoreR5', McpCoreR5)
  const request = { names: list(recordOf(given).skillNames, 40), purpose: 'memory leak diagnosis and repair' }
  // The `await` stands inside the `try`, so a rejected discovery is caught as well as a failing
  // `clone`. The caller then gets a plain answer without the error itself.
  try {
    const discovery = await library.discoverSkillsR5(request, recordOf(recordOf(adapters).mcpCoreR5Adapters))
    const message = 'Skill discovery may be available, but the dropped marketplace and verified install path are not.'
    // Even a successful discovery is answered as `missing`, since listing a skill doesn't make it
    // installable. The list travels along as an extra field.
    return { ...missing(message), discovery: clone(discovery) }
  } catch {
    return missing('The skills list could not be read.')
  }
}

export const leaks = {
  runScenarioActionBackLeakTestR18: row({
    adapter: 'runScenarioActionBackLeakTest',
    take: { scenarios: first(100) },
    absent: 'The browser scenario runner is not available.',
  }),
  buildRetainerTraceReportR18,
  detectDetachedDomNodesR18,
  analyseUnboundObjectsR18,
  analyseDuplicatedStringsR18,
  runInAppMemoryWatchdogR18,
  buildMemoryAssertionsGateLaneR18: gateRow('Memory assertions may run only inside the verified build gate.', {
    adapter: 'runMemoryAssertionsGateLane',
    take: { assertions: first(500) },
    absent: 'The memory-assertion gate lane is not wired.',
    // Too many assertions are refused and not cut to the first 500, because one left out of a gate
    // unnoticed would look like one that held.
    needs: ({ assertions }) => tooMany(assertions, 500),
  }),
  applyCustomLeakFilterR18,
  buildRidOruzVisualLeakViewR18,
  buildLeakFixSkillsForBuilderR18,
}
