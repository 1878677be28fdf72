/** The key of the saved state. */
export const STORAGE = 'vexora_v6'

/** Where that service sends a caller whose budget is used up: a reply that names it is no answer. */
export const POLLINATIONS_ACCOUNT = 'enter.pollinations.ai'

/**
 * Public services without a key. Each gets the user's words inside an address, so each is a setting of the
 * deployment and off until one is given: its leg, tool or fallback is then passed over.
 */
export let OSTREL = ''
export let CA = ''
export let PX = ''
export let BROKEN = ''

/** Opened in a tab of its own when the user wants to share there, and never asked for anything. */
export let WHATSAPP = ''

/** Answers with the icon of a site. It learns which sites an answer rests on, so there is none unless it's set. */
export let SITE_ICONS = ''

/** Where the user's own programs reach Vexora, when that isn't the relay's address. */
export let PUBLIC_API = ''

/** Where our own site has what looks at pictures on this device. Empty: it isn't there. */
export let DEVICE_VISION = ''

/** The same for what hears. */
export let DEVICE_HEARING = ''

/** Where the Android app can be had. Empty: whoever runs the site has put none there. */
export let ANDROID_APP = ''

/** Where the user has browser sessions of their own that can be looked after from here. Empty: nowhere. */
export let HOSTED_BROWSER = ''

export interface PublicServices {
  app?: string
  hosted?: string
  vision?: string
  hearing?: string
  ostrel?: string
  curious?: string
  prexzy?: string
  broken?: string
  whatsapp?: string
  icons?: string
  api?: string
}

export function usePublicServices(services: PublicServices): void {
  OSTREL = services.ostrel ?? ''
  CA = services.curious ?? ''
  PX = services.prexzy ?? ''
  BROKEN = services.broken ?? ''
  WHATSAPP = services.whatsapp || 'https://wa.me'
  SITE_ICONS = services.icons ?? ''
  PUBLIC_API = services.api ?? ''
  DEVICE_VISION = services.vision ?? ''
  DEVICE_HEARING = services.hearing ?? ''
  ANDROID_APP = services.app ?? ''
  HOSTED_BROWSER = services.hosted ?? ''
}
