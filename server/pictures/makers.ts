/*
 * Holds the chosen server for pictures and the one for videos, and makes a maker of it on request.
 */
import type { Surface } from '#studio/types'
import { type Chosen, chosenServer, type Server } from '../relay/models/chosen-server'
import type { Secrets } from '../secrets'
import { type Maker, makerAt } from './maker'

export interface Makers {
  of(kind: Surface): Maker | null
  chosen: Readonly<Record<Surface, Chosen>>
}

export function openMakers(secrets: Secrets, usual: Readonly<Record<Surface, Server | null>>): Makers {
  const chosen = {
    image: chosenServer(secrets, 'maker-image', usual.image),
    video: chosenServer(secrets, 'maker-video', usual.video),
  }
  return {
    chosen,
    of(kind) {
      // Asked anew at each call, so `isOwn` fits the address of the moment.
      const server = chosen[kind].now()
      return server && makerAt(kind, server)
    },
  }
}
