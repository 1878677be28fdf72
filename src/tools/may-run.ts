import { checkUrl } from '#rules/pages/addresses'
import { createGateSession } from '#rules/safety/gate-session'
import { findSecretInData } from '#rules/safety/redact'
import {
  type CommandVerdict,
  classifyCommand,
  type GateDecision,
  type GateOperation,
  isSecretPath,
} from '#rules/safety/safety-gate'
import { textOf } from '#rules/text'
import { holdsSecret } from '#tools/guard/secrets'

/**
 * Asked before anything is run, fetched, opened, written or shared. It shows nothing: a BLOCK ends what was to happen,
 * and whoever hears ASK asks the user. What was blocked once stays blocked until the page is loaded again.
 */

export interface GateEntry extends GateDecision {
  at: number
  kind: GateOperation['kind']
  target: string
}

const mostEntries = 50
const longestTarget = 200

const session = createGateSession(Date.now)
/** Oldest first. It stands on the page for whoever looks into a problem; nothing reads it. */
const log: GateEntry[] = []

export function gateRun20(command: string): GateDecision {
  return checked({ kind: 'run', target: command }, ({ target }) => classifyCommand(target))
}

export function gateFetch20(address: string): GateDecision {
  return checked({ kind: 'fetch', target: address }, checkAddress)
}

export function gateOpen20(address: string): GateDecision {
  return checked({ kind: 'open', target: address }, checkAddress)
}

/** For a path inside an archive. Write to `normPath` of it: that is the path which was judged. */
export function gateWriteZip20(path: string): GateDecision {
  const target = `/${textOf(path).replace(/^\//, '')}`
  const operation: GateOperation = { kind: 'write', target, context: { root: '/' } }
  return gateRecord20('write', path, session.decideChecked(operation, checkPath))
}

/** What the first secret in a text is called, null without one. */
export function secretIn(text: string): string | null {
  return findSecretInData(text) ?? (holdsSecret(text) ? 'key' : null)
}

/** Whether the data may go there is up to the user; a secret in it never may. The log gets the name alone. */
export function gateShare20(service: string, text: string): GateDecision {
  const secret = secretIn(text)
  return gateRecord20(
    'share',
    service,
    secret
      ? { decision: 'BLOCK', reason: `the share looks like it carries a ${secret} value` }
      : { decision: 'ASK', reason: 'a share always needs approval — the permission gate decides it' },
  )
}

function checked(operation: GateOperation, recheck: (operation: GateOperation) => CommandVerdict): GateDecision {
  return gateRecord20(operation.kind, operation.target, session.decideChecked(operation, recheck))
}

function checkAddress({ target }: GateOperation): CommandVerdict {
  const check = checkUrl(target)
  return check.ok ? { verdict: 'safe', reason: 'public http(s) address' } : { verdict: 'block', reason: check.reason }
}

function checkPath({ target }: GateOperation): CommandVerdict | null {
  return isSecretPath(target) ? { verdict: 'block', reason: 'target looks like a secret path' } : null
}

export function gateRecord20(kind: GateEntry['kind'], target: string, decided: GateDecision): GateDecision {
  log.push({ at: Date.now(), kind, target: textOf(target).slice(0, longestTarget), ...decided })
  log.splice(0, log.length - mostEntries)
  Object.assign(globalThis, { __vexoraGateLog20: log })
  return decided
}
