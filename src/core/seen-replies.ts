/**
 * Chats whose new reply was seen on this device, with the time. The next backup carries them,
 * so that the user's other devices take their own marks away.
 */
export const readState: { cleared: Record<string, number>; dirty: boolean } = { cleared: {}, dirty: false }
