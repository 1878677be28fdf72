/*
 * Answers requests about game builds, overlays and payloads: some are settled here with a
 * ready-made description, others go to an adapter, with a message for when it isn't connected. The
 * overlay view passes the most checks, from length limits over text patterns and style addresses
 * to a DOMPurify pass. The payload builder holds its state between chained calls and cleans values
 * before it keeps them. A browser window must exist when the module loads, because the purifier is
 * created then.
 */
import DOMPurify from 'dompurify'
import { adapterOf } from '#operations/kit/adapters'
import { tooLong } from '#operations/meta-business/frame'
import {
  call,
  clean,
  cleanRecord,
  denied,
  has,
  id,
  invalid,
  isSecretName,
  missing,
  type Operation,
  plainText,
  type Result,
  ready,
  text,
} from '#operations/meta-sdk/frame'
import { isRecord, listOf, recordOf } from '#rules/record'

/** Chosen once, when the game is built; the core calls it through the adapters. */
export function createGamePlatformShimR20(given?: unknown, adapters?: unknown): Result {
  const platform = text(recordOf(given).platform, 20).toLowerCase()
  if (!['android', 'ios', 'canvas', 'windows'].includes(platform)) {
    return invalid('Choose Android, iOS, Canvas or Windows.')
  }
  // Shims are looked up by the lowercased name, so "iOS" needs an entry platformShims.ios.
  if (!adapterOf(recordOf(adapters).platformShims, platform)) {
    return missing('The selected platform shim is not installed in this build.')
  }
  return ready('platform-shim-ready', {
    platform,
    shimName: platform,
    selectionTime: 'build-time',
    coreSurface: text(recordOf(given).coreSurface || 'GameSdkCore', 100),
    shimCallable: true,
    runtimeAdapter: `platformShims.${platform}`,
  })
}

const buildUnityConfigurePlanR20: Operation = async (_given, adapters) => {
  // Both adapters are looked for up front, so that detection doesn't run when the resolution that
  // needs its version couldn't follow.
  if (!has(adapters, 'detectUnityToolchain', 'resolveUnityDependencies')) {
    return missing('Unity toolchain detection and dependency resolution are not available in this site build.')
  }
  const found = await call(adapters, 'detectUnityToolchain', { inspectOnly: true })
  if (!found.ok) return found
  return call(adapters, 'resolveUnityDependencies', {
    detectedVersion: text(recordOf(found.data).version, 80),
    versionSpecificResolution: true,
    configureScriptGenerated: false,
    executeShell: false,
  })
}

const callCanvasSdkTransportR20: Operation = async (given, adapters) => {
  const { operation: name, params } = recordOf(given)
  const operation = id(name)
  if (!operation) return invalid('A Canvas SDK operation is required.')
  const terms = { sameSdkSurface: true, nativeFallback: false, credentialsRemainInWorker: true }
  // The caller's params stay in a field of their own, so nothing in them can replace one of the
  // fixed terms.
  const request = { operation, params: params ?? {}, ...terms }
  return call(adapters, 'callCanvasSdk', request, 'The Canvas/WebGL transport is not connected.')
}

const generateSdkApiReferenceR20: Operation = async (given, adapters) => {
  const { schema } = recordOf(given)
  if (!isRecord(schema)) return invalid('A verified SDK schema is required.')
  const request = { schema, output: 'APIReference.md', allTargets: true, singleGeneratedReference: true }
  return call(adapters, 'renderSdkApiReference', request, 'The API reference renderer is not connected.')
}

const openUnityEditorToolsR20: Operation = async (given, adapters) => {
  const { panel, testHarness } = recordOf(given)
  const request = { panel: text(panel || 'settings', 80), testHarnessRequested: testHarness === true }
  const absent = 'Unity editor tooling requires the Unity editor runtime, which is not present in this site build.'
  return call(adapters, 'openUnityEditorTools', request, absent)
}

/** Marked as what they are, so that nobody takes them for real results. */
export function runInstantGamesEditorMockR20(given?: unknown): Result {
  const { editorMode, fixtures } = recordOf(given)
  // Only a literal true counts; a text such as "true" is denied.
  if (editorMode !== true) {
    return denied('Editor fixtures are available only in an explicitly selected editor session.')
  }
  if (!isRecord(fixtures) || Object.keys(fixtures).length === 0) return missing('No test fixtures were supplied.')
  const terms = { mock: true, source: 'test-fixture', fixtures, liveResult: false, sentToUserAsLive: false }
  return ready('editor-mock-ready', terms)
}

/**
 * Signs looked for in the raw text of markup and styles together. They judge spelling, not
 * meaning, so an overlay that merely shows "one = 1" is refused too. Don't add the g flag: test
 * would then remember its position from one call to the next.
 */
const unsafe = [
  /<\s*script/i,
  /\bon[a-z]+\s*=/i,
  /javascript:/i,
  /@import/i,
  /url\s*\(\s*['"]?(?:https?:|\/|file:)/i,
  /\b(?:image-set|image|src)\s*\(/i,
]

/** Whether all that it loads lies beside it, and no backslash hides what it says. */
function isPlainStyle(css: string): boolean {
  // Only one of the three groups (double quotes, single quotes, none) matches each time; join
  // turns the undefined ones into nothing, so url("a.png") yields a.png.
  const addresses = Array.from(css.matchAll(/url\s*\(\s*(?:"([^"]*)"|'([^']*)'|([^)]*))/gi), ([, ...found]) =>
    found.join(''),
  )
  const isBeside = (address: string) => /^(?:data:|(?!\/)[^:\\]*$)/i.test(address.trim())
  // Quoted strings are taken out first, so content: "\2014" stays allowed. Outside quotes a
  // backslash is refused, because CSS reads u\72l( as url( while the pattern above wouldn't find
  // it. A backslash inside a quoted url is caught by isBeside.
  return addresses.every(isBeside) && !css.replace(/"[^"]*"|'[^']*'/g, '').includes('\\')
}

/**
 * One instance for all calls. Its removed list describes the latest sanitize run only, so it has
 * to be read before the next one starts.
 */
const purifier = DOMPurify(window)

/** Whether a browser would find nothing in it that runs, frames or loads from outside, however it is written. */
function isPlainMarkup(markup: string): boolean {
  // After a letter all of it is content: a "<base>" at the start would land in the head, where nobody looks.
  const page = purifier.sanitize(`x${markup}`, {
    RETURN_DOM_FRAGMENT: true,
    ADD_TAGS: ['#comment'],
    FORBID_TAGS: ['iframe', 'frame', 'object', 'embed', 'link', 'meta', 'base', 'form'],
    ALLOWED_URI_REGEXP: /^(?:#|(?![\\/])(?!.*,[\\/])[^:]*$)/,
  })
  // CSS can sit in style elements and in attributes, and not only in the style attribute: an SVG
  // fill takes url() as well. So all attribute values go through the same check.
  const styles = Array.from(page?.querySelectorAll('*') ?? []).flatMap((element) => [
    element.localName === 'style' ? element.textContent : '',
    ...Array.from(element.attributes, ({ value }) => value),
  ])
  // A single dropped element or attribute refuses the whole markup. The purified copy serves only
  // for judging; the caller gets back the text it gave, or a denial.
  return purifier.removed.length === 0 && styles.every(isPlainStyle)
}

export function buildGameOverlayViewR20(given?: unknown): Result {
  const input = recordOf(given)
  const viewId = id(input.viewId, 100)
  const data = input.templateData ?? null
  if (!viewId || (data !== null && !isRecord(data))) return invalid('A view id and template data are required.')
  // Measured before text cuts at the same limit, since shortened markup could end in the middle of
  // a tag and mean something else.
  const refusal = tooLong(input.markup, 12_000) ?? tooLong(input.styles, 12_000)
  if (refusal) return refusal
  const [markup, styles] = [text(input.markup, 12_000), text(input.styles, 12_000)]
  if (unsafe.some((sign) => sign.test(`${markup}\n${styles}`)) || !isPlainStyle(styles) || !isPlainMarkup(markup)) {
    return denied('The overlay contains an unsafe script or external resource.')
  }
  // The limit of 50 applies before unusable names are dropped, so later events don't move up into
  // their places.
  const events = listOf(input.events)
    .slice(0, 50)
    .map((event) => id(event, 80))
  return ready('overlay-view-ready', {
    viewId,
    markup,
    styles,
    data,
    events: events.filter(Boolean),
    transport: 'canvas-overlay',
    renderAdapterRequired: true,
    rawScriptAllowed: false,
    externalResourcesAllowed: false,
  })
}

export function toTypedAsyncTaskResultR20(given?: unknown): Result {
  if (!isRecord(given)) return invalid('A task result is required.')
  // The case isn't changed, so "Completed" is as unknown as "done", and both are reported as
  // failed rather than as a success.
  const status = text(given.status, 20)
  return ready('task-result-ready', {
    taskId: id(given.taskId),
    status: ['completed', 'failed', 'pending', 'cancelled'].includes(status) ? status : 'failed',
    value: given.value ?? null,
    error: plainText(given.error || '', 300),
    asyncAwaitCompatible: true,
    returnedAsPromise: true,
  })
}

export interface PayloadBuilder {
  set(name: unknown, value: unknown): PayloadBuilder
  remove(name: unknown): PayloadBuilder
  merge(values: unknown): PayloadBuilder
  toJSON(): unknown
  build(): Result
}

/** A payload put together step by step. A name that can't be one changes nothing. */
export function createChainableGameJsonBuilderR20(given?: unknown): PayloadBuilder {
  const payload = new Map(Object.entries(recordOf(clean(recordOf(recordOf(given).initial)))))
  // A name that looks secret gives an empty text just like an invalid one, and set skips empty
  // names: set('password', 'x') leaves the payload as it was.
  const named = (name: unknown) => (isSecretName(text(name, 100)) ? '' : id(name, 100))
  const put = (name: string, value: unknown) => {
    // The value is cleaned inside a wrapper, so one that clean leaves out shows as a missing
    // field. The name is then deleted: set('score', NaN) removes an earlier score instead of
    // keeping the old number.
    const [kept] = Object.values(recordOf(clean({ value })))
    if (kept === undefined) payload.delete(name)
    else payload.set(name, kept)
  }
  const builder: PayloadBuilder = {
    set(name, value) {
      if (named(name)) put(named(name), value)
      return builder
    },
    remove(name) {
      payload.delete(named(name))
      return builder
    },
    merge(values) {
      // The record is cleaned as a whole, so a field that clean leaves out isn't among the entries
      // and an earlier value under its name stays, unlike with set.
      if (isRecord(values)) for (const [name, value] of Object.entries(recordOf(clean(values)))) put(name, value)
      return builder
    },
    // JSON.stringify calls this on the builder and gets the bare fields, while build wraps them in
    // a Result.
    toJSON: () => cleanRecord(Object.fromEntries(payload)),
    build: () => ready('json-payload-ready', Object.fromEntries(payload)),
  }
  return builder
}

export const games = {
  createGamePlatformShimR20,
  buildUnityConfigurePlanR20,
  callCanvasSdkTransportR20,
  generateSdkApiReferenceR20,
  openUnityEditorToolsR20,
  runInstantGamesEditorMockR20,
  buildGameOverlayViewR20,
  toTypedAsyncTaskResultR20,
  createChainableGameJsonBuilderR20,
}
