export interface Version {
  /** The app's version, as users see it. */
  app: string
  /** The build of the web pages: a site with a higher one has an update. */
  webVersion: number
  apkVersionCode: number
  round: number
  build: string
  series: string
}

/** The one place that says which version this is. */
export const VERSION: Readonly<Version> = {
  app: '7.0.191',
  webVersion: 337,
  apkVersionCode: 282,
  round: 7,
  build: 'web-337',
  series: 'One assistant for chat, voice, files, the browser and building',
}
