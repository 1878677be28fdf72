import type { Leg } from './leg'

/** The devices of the user's private network. */
export const tailscale = {
  auth: 'apikey',
  keyHint:
    'Your Tailscale API key from your Tailscale admin panel. It reads your devices and routes — joining or leaving the network is done on the device, not here.',
  ops: {
    getDevices: ['r', 'View your Tailscale devices and routes'],
  },
} as const satisfies Leg
