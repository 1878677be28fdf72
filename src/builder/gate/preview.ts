import { hostedAssetUri83 } from '#builder/delivery/assets'
import { hostedEntry75, hostedHtml75 } from '#builder/delivery/single-page'
import type { BuildJob } from '#builder/job/job-record'
import { html } from '#kit/markup'
import harness from './harness.js?raw'

const isScript = (path: string) => /\.m?js$/i.test(path)
const isPicture = (path: string) => /\.(?:png|jpe?g|webp|gif|svg)$/i.test(path)

/** All that may stand in front of the first script. Many pages do without these tags. */
const beginning = /^(?:\s+|<!--.*?-->|<!doctype[^>]*>|<html(?:\s[^>]*)?>|<head(?:\s[^>]*)?>)*/is

/**
 * The page of a project as one document for `showInFrame`, which tells whoever knows the token how it does. A project
 * without a page shows its first picture. Null where there is neither.
 */
export function previewHtml(
  job: BuildJob,
  token: string,
  { isSeen = false, entry = hostedEntry75(job) } = {},
): string | null {
  const page = hostedHtml75({ ...job, files: named(job.files) }, entry)
  if (page === null) return pictureOf(job)
  const script = `<script data-token="${token}"${isSeen ? ' data-seen="yes"' : ''}>${harness}</script>`
  const begun = beginning.exec(page)![0]
  return begun + script + page.slice(begun.length)
}

/** Inside the page, the scripts have no address by which an error could say where it comes from. */
function named(files: BuildJob['files'] = {}): Record<string, string> {
  return Object.fromEntries(
    Object.entries(files).map(([path, text]) => [
      path,
      isScript(path) ? `${text}\n//# sourceURL=project/${encodeURI(path)}` : text,
    ]),
  )
}

function pictureOf(job: BuildJob): string | null {
  const path = Object.keys(job.files ?? {}).find(isPicture)
  const address = path && hostedAssetUri83(job, path)
  if (!address) return null
  const style = 'margin: 0; min-height: 100vh; display: grid; place-items: center'
  return html`<!doctype html><meta charset="utf-8"><body style="${style}"><img src="${address}" alt="${path}" style="max-width: 100%; max-height: 100vh"></body>`
    .text
}
