/*
 * Gathers the operations that can be called by name into one object, and names beside it the
 * positional arguments of some of them. The feature groups are spread in, so an operation added to
 * one of those groups appears here without a change.
 */
import {
  buildServiceContextLinesR5,
  buildVaultServiceSidebarEntryR5,
  registerMcpFileExtensionHandlerR5,
  selectServiceResultDisplayModeR5,
} from '#operations/mcp-r5/prompts'
import { buildPublishedAgentSkillsPackR5, buildVexoraMcpServerContractR5, features } from '#operations/mcp-r5/server'
import { skillFeatures } from '#operations/mcp-r5/skill-commands'

/** What is called by name. The client, its tools and skills are imported from their own files. */
export const McpCoreR5 = {
  version: '7.0.168-r5-draft',
  buildVexoraMcpServerContractR5,
  buildPublishedAgentSkillsPackR5,
  ...features,
  registerMcpFileExtensionHandlerR5,
  buildServiceContextLinesR5,
  selectServiceResultDisplayModeR5,
  buildVaultServiceSidebarEntryR5,
  ...skillFeatures,
}

export { McpCoreR5 as operations }

/**
 * The names stand in the order of each function's own signature, so a changed signature needs the
 * same change here. The contract builder is not listed and takes its input first, then the
 * adapters.
 */
export const parameters = {
  buildPublishedAgentSkillsPackR5: ['skills', 'options'],
  registerMcpFileExtensionHandlerR5: ['extension', 'mimeTypes', 'viewerRef'],
  buildServiceContextLinesR5: ['serviceId', 'records', 'adapters'],
  selectServiceResultDisplayModeR5: ['result', 'preferredMode'],
  buildVaultServiceSidebarEntryR5: ['input'],
}
