/** What can be done in connected services, for callers from outside. */
export {
  VexoraConnectors112,
  VexoraConnectors113,
  VexoraConnectors114,
  VexoraConnectors115,
} from '#connectors/operation-tables'
