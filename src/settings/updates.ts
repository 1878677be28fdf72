/*
 * Compares the version of the running page with the one the site publishes and tells the user how
 * they stand. The result goes into the shared `answers`, from which it is drawn, and unless the
 * check is quiet also into a notice. When the site is ahead, a banner and a message in the main
 * chat follow, quiet or not. Marks in browser storage tell a fresh update from one that a reload
 * didn't bring.
 */
import { postMainChatSystem78 } from '#chats/lists/main-chat'
import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import { repaint } from '#core/shows'
import { showBanner } from '#kit/banners'
import { notify20 } from '#kit/notices'
import { APP_ORIGIN } from '#relay/deployment'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { VERSION } from '#rules/version'
import { type GateResult, versionGate } from '#rules/wire/version-gate'
import { updatesEnabledGet131 } from '#settings/backup/file'
import { answers } from '#settings/last-checks'

/** An update that was there already when this one was loaded, so loading anew doesn't help. */
const stuck = 'vexora-update-required20'
/** This tab has said so once, and doesn't take its own word for a sign of that. */
const checked = 'vexora-update-checked20'

interface Published {
  webVersion: number
  apkVersionName: string
  notes: string
}

interface Outcome {
  said: string
  row: string
}

/** Compares this page with the one that the site has now. Null when that couldn't be found out. */
export async function checkAppUpdates76(quiet: boolean): Promise<GateResult | null | false> {
  // An empty `row` leaves the last result standing, as when checks are off and nothing new was
  // learnt. Quiet checks still update the row and repaint.
  const tell = ({ said, row }: Outcome) => {
    if (row) answers.updates = row
    if (!quiet) {
      answers.notice = said
      notify20('action', said)
    }
    repaint()
  }
  if (!updatesEnabledGet131()) {
    tell({ said: 'Update checks are off — turn on "Check for updates" to check for updates.', row: '' })
    // False means not asked, null means asked without an answer.
    return false
  }
  const published = await readPublished()
  if (!published) {
    tell({ said: "Couldn't check for updates", row: 'Check failed' })
    return null
  }
  const { webVersion } = published
  const result = versionGate(VERSION.webVersion, webVersion, webVersion)
  if (result.ok) {
    // This page has caught up, so the old sighting must not make a later update look stuck.
    removeDevice(stuck)
    tell({ said: 'Vexora is up to date', row: 'Up to date' })
    return result
  }
  // `isStuck` also writes its marks, so it may run only once per check: a second call would find
  // the tab already marked and return false.
  tell(
    isStuck(webVersion)
      ? { said: 'Update advertised but not loading — try again later', row: 'Update not loading' }
      : { said: 'Update required — hard-refresh the page', row: 'Update required' },
  )
  showUpdateBanner175(webVersion)
  postUpdateAnnouncement78(published)
  return result
}

async function readPublished(): Promise<Published | null> {
  // Offline is known beforehand, so no request is made and nothing logged.
  if (!navigator.onLine) return null
  try {
    // `no-store` keeps the browser from answering out of its cache with an old version. The
    // timeout throws after ten seconds and ends in the `catch` like any other failure.
    const answer = await fetch(`${APP_ORIGIN}/vexora-version.json`, {
      cache: 'no-store',
      signal: AbortSignal.timeout(10_000),
    })
    const { webVersion, apkVersionName, notes } = recordOf(answer.ok ? await answer.json() : null)
    // "85" becomes 85. Blank text is left as it is and fails the next test, because `Number('')`
    // would give 0 and pass for an old version.
    const version = typeof webVersion === 'string' && webVersion.trim() ? Number(webVersion) : webVersion
    if (!Number.isFinite(version)) throw new Error(`no version in the answer ${answer.status}`)
    return { webVersion: version as number, apkVersionName: textOf(apkVersionName), notes: textOf(notes) }
  } catch (error) {
    console.info('[Vexora] The update check found no version:', error)
    return null
  }
}

/**
 * With 10 installed and 11 on the site, the first check stores that pair and returns false, and so
 * does another in the same tab. A new tab finds the same pair and returns true. Once the site has
 * 12 the pair differs, and it is a fresh update again.
 */
function isStuck(manifest: number): boolean {
  const installed = VERSION.webVersion
  // Has to be read before the write below, or the check would find its own mark.
  const before = readDevice(stuck, recordOf)
  const isNewTab = sessionStorage.getItem(checked) !== '1'
  sessionStorage.setItem(checked, '1')
  writeDevice(stuck, { manifest, installed, at: Date.now() })
  return isNewTab && before.manifest === manifest && before.installed === installed
}

function showUpdateBanner175(version: number): void {
  showBanner({
    id: 'updateBanner175',
    turn: 'update',
    text: `A newer Vexora is available (web ${version}) — update to load it.`,
    buttons: [{ label: 'Update', press: () => forceFreshShell175(version) }],
  })
}

/** Under an address that no cache has seen. The next start takes the parameter off again. */
function forceFreshShell175(version: number): void {
  const address = new URL(location.href)
  // Sets only `v`; other parameters of the address stay.
  address.searchParams.set('v', String(version))
  location.assign(address)
}

/**
 * Without a version name the title uses the number, as in "web 11". Notes are cut to 400
 * characters, and blank ones give way to a general sentence.
 */
function postUpdateAnnouncement78({ webVersion, apkVersionName, notes }: Published): void {
  postMainChatSystem78({
    kind: 'announcement',
    title: `Vexora ${apkVersionName || `web ${webVersion}`} is live`,
    body: cut(notes.trim(), 400) || 'A newer Vexora is live.',
    source: 'Update channel',
    linkText: "See what's new",
    linkKind: 'see-changes',
    linkRef: String(webVersion),
  })
}
