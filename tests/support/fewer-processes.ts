import { fewerFeatures } from '../../server/live-view/features'

/**
 * For Chromium. Beside each page it starts a process for the next one, so that nobody waits for that. In tests most of them end
 * unused.
 */
export const fewerProcesses: string = `${fewerFeatures},SpareRendererForSitePerProcess`

/**
 * What draws the pages and what gets them from the net are parts of the browser then. As processes of their own they take a fifth more of the processor. Only the
 * last of such flags counts, so the feature that Playwright turns on stands here once more.
 */
export const inOneBrowser = ['--in-process-gpu', '--enable-features=CDPScreenshotNewSurface,NetworkServiceInProcess2']

/** All pages share it. One that stands still holds up all others. */
export const oneProcess = '--disable-site-isolation-trials --renderer-process-limit=1'
