/*
 * Gathers the operations of the sibling modules into one flat object, so that callers reach each
 * by its name alone.
 */
import { adsAndLeads } from '#operations/meta-business/ads'
import { shop } from '#operations/meta-business/catalogue'
import { conversions } from '#operations/meta-business/conversions'
import { handleSlackBotEventR19 } from '#operations/meta-business/slack'
import {
  defineWhatsAppLegContractR19,
  mapWhatsAppConnectorErrorR19,
  whatsapp,
} from '#operations/meta-business/whatsapp'

/**
 * Names must be unique across the groups: on a clash the later spread wins silently.
 */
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
