/*
 * Makes the connectors' catalogue of texts from the English JSON file.
 */
import { catalogue } from '#core/says'
import english from './says/en.json'

export const connectorsSays = catalogue('connectors', english)
export type ConnectorsSays = ReturnType<typeof connectorsSays>
