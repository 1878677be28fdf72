/*
 * Joins four groups of operations and three single functions into one object, exported under two
 * names; where two groups share a key, the one spread later wins.
 */
import { adsAndLeads } from '#operations/integ-r19/ads'
import { shop } from '#operations/integ-r19/catalogue'
import { conversions } from '#operations/integ-r19/conversions'
import { handleSlackBotEventR19 } from '#operations/integ-r19/slack'
import { defineWhatsAppLegContractR19, mapWhatsAppConnectorErrorR19, whatsapp } from '#operations/integ-r19/whatsapp'

export const IntegCoreR19 = {
  version: '7.0.168-r19-draft',
  handleSlackBotEventR19,
  defineWhatsAppLegContractR19,
  mapWhatsAppConnectorErrorR19,
  ...whatsapp,
  ...shop,
  ...conversions,
  ...adsAndLeads,
}

export { IntegCoreR19 as operations }
