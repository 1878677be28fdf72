/*
 * Keeps one verdict on whether the relay can be reached, shows it in the pill and tells callers
 * whether messages must wait. A probe asks the device first and the relay's health address next,
 * hands the finding to enter, and sets the timer for the next probe. After loading, current
 * changes only in enter, which repaints and, on reaching connected, lets waiting work go on. The
 * counters for silences, good probes and back-off live beside it and are shared by all probes.
 */
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import { whenBack } from '#core/user-is-back'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/headers'
import { readHealth } from '#relay/health'
import { state as fleet } from '#relay/nodes'
import { safely } from '#rules/text'

export type ConnectionState = 'checking' | 'connected' | 'no_network' | 'server_unavailable' | 'captive_portal'

interface Look {
  text: string
  className: string
  /** What is sent now would be lost, so it waits in the queue. */
  queues: boolean
}

const looks: Record<Exclude<ConnectionState, 'connected'>, Look> = {
  checking: { text: 'is connecting', className: 'is-connecting', queues: false },
  no_network: { text: 'Connection lost', className: 'is-lost', queues: true },
  server_unavailable: { text: 'Server unavailable', className: 'is-unavailable', queues: true },
  captive_portal: { text: 'Sign in to the network to continue', className: 'is-captive', queues: true },
}

interface NativeReport {
  hasNetwork: boolean
  hasInternet: boolean
  isCaptive: boolean
}

declare global {
  interface Window {
    VexoraNetwork?: { getNetworkState?(): string }
  }
}

/**
 * Bounds the whole exchange, body included.
 */
const answerMs = 5000
/**
 * The pace while connected, and also the ceiling of the back-off.
 */
const steadyMs = 30_000
const leastMs = 1000

let current: ConnectionState = 'checking'
let backOff = leastMs
let goodProbes = 0
/** Probes in a row that nobody answered while the browser says that it is online. */
let unanswered = 0
let timer: ReturnType<typeof setTimeout> | undefined
let started = false

export function startConnectionMonitor(): void {
  // A second start would add every listener again.
  if (started) return
  started = true
  const look = () => void probe()
  window.addEventListener('online', look)
  window.addEventListener('pageshow', look)
  window.addEventListener('offline', () => {
    enter('no_network')
    schedule()
  })
  whenBack(look)
  // The first state doesn't pass through enter, so it has to be drawn here.
  paint()
  look()
}

export function getState(): ConnectionState {
  return current
}

export function shouldQueue(): boolean {
  // looks has no entry for connected, so that state is ruled out before the lookup.
  return current !== 'connected' && looks[current].queues
}

/** Proven by a probe, so that a message leaves the queue only when it will arrive. */
export function isProven(): boolean {
  return current === 'connected' && goodProbes > 0 && hasUsableNetwork()
}

export function hasUsableNetwork(): boolean {
  if (deviceTrouble()) return false
  // A readable report without trouble is enough, even while the relay is unavailable. Without a
  // report the last state decides, and checking counts as usable.
  return readReport(window.VexoraNetwork?.getNetworkState?.()) !== null || !shouldQueue()
}

/** The Android app calls it whenever its network changes. */
export function VexoraAndroidNetwork20(text: string): void {
  const report = readReport(text)
  // An unreadable report leaves the state as it was.
  if (!report) return
  const trouble = reportedTrouble(report)
  if (trouble) enter(trouble)
  else void probe()
}

export async function probe(): Promise<void> {
  // Trouble known to the device spares the request.
  const found = deviceTrouble() ?? (await askRelay())
  // The connection may have gone after the answer had come.
  enter(deviceTrouble() ?? found)
  schedule()
}

/** What the device itself knows. */
function deviceTrouble(): ConnectionState | null {
  const report = readReport(window.VexoraNetwork?.getNetworkState?.())
  if (report) return reportedTrouble(report)
  return navigator.onLine === false ? 'no_network' : null
}

async function askRelay(): Promise<ConnectionState> {
  const answer = await ask(`${RELAY65}/health`, { headers: relayHeaders65() })
  if (!answer) return nobodyAnswered()
  // Any whole answer, even an error, ends the row of silences.
  unanswered = 0
  const said = answer.ok ? safely((): unknown => JSON.parse(answer.text), null) : null
  if (isRecord(said) && typeof said.backgroundJobs === 'boolean') late.noteBackgroundJobs?.(said.backgroundJobs)
  const health = readHealth(said)
  if (health?.ok === true) {
    fleet.health[RELAY65] = health
    goodProbes += 1
    backOff = leastMs
    // On the first good probe current is not yet connected, and enter starts the sending instead.
    if (current === 'connected') late.flushQueue?.()
    return 'connected'
  }
  delete fleet.health[RELAY65]
  slowDown()
  // A sign-in page answers in the place of whatever was asked for.
  return answer.ok ? 'captive_portal' : 'server_unavailable'
}

/** A slow answer is no lost connection: only the third silence counts, and the site says whose it is. */
async function nobodyAnswered(): Promise<ConnectionState> {
  slowDown()
  if (navigator.onLine === false) {
    // Silences while offline say nothing about the relay, so they don't count.
    unanswered = 0
    return 'no_network'
  }
  unanswered += 1
  if (unanswered < 3) return 'checking'
  // Bypasses the cache, because a stored page would look like a working connection.
  const site = await ask('/', { cache: 'no-store' })
  // The count stays at three or more here, so the next silence asks the site again at once.
  if (!site?.ok) return 'no_network'
  unanswered = 0
  return 'server_unavailable'
}

/** Null also for an answer that has only begun: it says nothing of who gives it. */
async function ask(address: string, options: RequestInit): Promise<{ ok: boolean; text: string } | null> {
  const controller = new AbortController()
  const whole = async () => {
    // The body is read inside the timed work, so an answer that stalls halfway is aborted too.
    const response = await fetch(address, { ...options, signal: controller.signal })
    return { ok: response.ok, text: await response.text() }
  }
  try {
    return await withTimeout(whole(), answerMs, controller)
  } catch {
    return null
  }
}

function slowDown(): void {
  goodProbes = 0
  // Doubles from 1000 ms: 2000, 4000, 8000, 16000, then 30000 instead of 32000.
  backOff = Math.min(steadyMs, backOff * 2)
}

function schedule(): void {
  // Several events may probe at once; clearing first leaves one timer waiting.
  clearTimeout(timer)
  // Gives 0.8 to 1.2 of the wait: 24 to 36 seconds when connected, 1.6 to 2.4 seconds after a
  // first failure.
  const spread = 0.8 + Math.random() * 0.4
  timer = setTimeout(
    () => void probe(),
    Math.max(leastMs, Math.round((current === 'connected' ? steadyMs : backOff) * spread)),
  )
}

function enter(next: ConnectionState): void {
  if (next === current) return
  const prev = current
  // Set before painting and sending, since paint and isProven both read it.
  current = next
  if (next !== 'connected') goodProbes = 0
  paint()
  if (next === 'connected') takeUpWork(prev)
}

/** What waited for the connection goes on. */
export function takeUpWork(prev: ConnectionState): void {
  window.dispatchEvent(new CustomEvent('vexora:reconnected', { detail: { prev } }))
  guard('Sending what waited', () => late.flushQueue?.(), undefined)
}

function paint(): void {
  const pill = document.getElementById('vexoNetPill20')
  // The pill itself remembers which state it shows, so an unchanged one isn't touched.
  if (!pill || pill.dataset.pillState20 === current) return
  pill.dataset.pillState20 = current
  const look = current === 'connected' ? null : looks[current]
  // When connected no class matches, so all of them come off.
  for (const { className } of Object.values(looks)) pill.classList.toggle(className, className === look?.className)
  pill.textContent = look?.text ?? ''
  pill.classList.toggle('hidden', !look)
}

function readReport(text: string | undefined): NativeReport | null {
  try {
    const report: unknown = JSON.parse(text ?? 'null')
    if (!isRecord(report)) return null
    // A missing field counts as false, so an empty object reads as no network.
    return {
      hasNetwork: report.hasNetwork === true,
      hasInternet: report.hasInternet === true,
      isCaptive: report.isCaptive === true,
    }
  } catch {
    return null
  }
}

function reportedTrouble({ hasNetwork, hasInternet, isCaptive }: NativeReport): ConnectionState | null {
  if (!hasNetwork) return 'no_network'
  // Comes before the internet check, or a sign-in network without internet would be reported as
  // lost.
  if (isCaptive) return 'captive_portal'
  return hasInternet ? null : 'no_network'
}
