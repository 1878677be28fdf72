/*
 * Offers searches over code, tasks, images, connected sources and chats, and two entries that set
 * where answers appear and which engine is used. Apart from clustering, which has a small function
 * in front of its row, the entries are plain rows: they read limited fields, check the needs, add
 * the fixed values and call the adapter they name. The searching itself is left to the adapters.
 */
import type { Adapters } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import { fits, invalid, needs, type Result, storeRow, textOr, upTo, within, workRow } from '#operations/search/frame'
import { isRecord, recordOf } from '#rules/record'

/**
 * There are no needs, so the row by itself asks nothing of its input; the function below does.
 */
const clusterTopics = storeRow({
  adapter: 'clusterTopicsAcrossChatLibrary',
  reads: {
    scope: textOr('all-chats', 80),
    maxClusters: within(1, 100, 20),
  },
  fixed: { requireLibraryIndex: true },
  absent: 'The index of the chat library is not available.',
})

async function clusterTopicsAcrossChatLibraryR13(
  input?: Given<'scope' | 'maxClusters'>,
  adapters?: Adapters | null,
): Promise<Result> {
  // An empty record is enough and is passed on; undefined, null or a text is refused before the
  // row runs.
  return isRecord(input) ? clusterTopics(input, adapters) : invalid('A chat-library scope is required.')
}

/**
 * The fixed values tell the adapter what it must keep to. In searchBuildCodeWithAstContextR13 the
 * BuildCore names are texts: nothing here imports or calls them. The image search needs both
 * fields, and an instruction of blanks counts as missing.
 */
export const searches = {
  retrieveCodeFromProjectFilesR13: storeRow({
    adapter: 'retrieveCodeFromProjectFiles',
    reads: { query: upTo(2000), projectRef: upTo(180) },
    needs: [needs('query', 'A project-code query is required.')],
    fixed: { requireR15FileIndex: true },
    absent: 'The file index of the project is not available.',
  }),

  searchBuildCodeWithAstContextR13: storeRow({
    adapter: 'searchBuildCodeWithAstContext',
    reads: { query: upTo(2000), jobId: upTo(180) },
    needs: [needs('query', 'A build-code query is required.')],
    fixed: {
      buildCoreR7Available: true,
      buildCoreR8Available: true,
      requiredBuildSurfaces: ['BuildCoreR7.runBuilderDiagnosticsR7', 'BuildCoreR8.buildBuilderRepositoryMapR8'],
    },
    absent: 'A syntax-tree index of the build is not available.',
  }),

  searchBuildCodeSemanticallyR13: storeRow({
    adapter: 'searchBuildCodeSemantically',
    reads: { query: upTo(2000), jobId: upTo(180) },
    needs: [needs('query', 'A semantic build-code query is required.')],
    fixed: { requireBuildCodeIndex: true },
    absent: 'A semantic index of the build is not available.',
  }),

  semanticSearchTrackedTasksR13: storeRow({
    adapter: 'semanticSearchTrackedTasks',
    reads: { query: upTo(1000) },
    needs: [needs('query', 'A task-search query is required.')],
    fixed: { trackedApiAvailable: false, hydrateMethod: 'findTracked104', requireSemanticIndex: true },
    absent: 'No semantic index of tracked tasks is available; the tracked items offer lexical search only.',
  }),

  searchImagesByExampleAndInstructionR13: storeRow({
    adapter: 'searchImagesByExampleAndInstruction',
    reads: { exampleImageRef: upTo(240), instruction: upTo(1000) },
    needs: [
      [
        ({ exampleImageRef, instruction }) => exampleImageRef !== '' && instruction.trim() !== '',
        'invalid-input',
        'An example image reference and instruction are required.',
      ],
    ],
    fixed: { requireConfiguredImageSearchLeg: true, notFix36: true },
    absent: 'No image-search leg is configured.',
  }),

  searchAcrossConnectedEnterpriseSourcesR13: storeRow({
    adapter: 'searchAcrossConnectedEnterpriseSources',
    reads: { query: upTo(2000), relevanceFeedback: recordOf },
    needs: [needs('query', 'An enterprise search query is required.')],
    fixed: { configuredSourcesOnly: true },
    absent: 'The connected-source integrations are not available.',
  }),

  clusterTopicsAcrossChatLibraryR13,

  setSearchAnswerLocationR13: storeRow({
    adapter: 'writeVexoraConfigValue',
    reads: { location: upTo(300) },
    needs: [needs('location', 'A location value is required.'), fits('location', 300)],
    // The caller supplies the value alone, under the name the adapter expects; which setting is
    // written comes from the key in fixed.
    payload: ({ location }) => ({ value: location }),
    fixed: {
      key: 'search.answerLocation',
      persistence: 'vexora_v6-config-layer',
      surviveReset: true,
      backgroundSync: true,
    },
    absent: 'The configuration cannot be written.',
  }),

  selectPluggableSearchEngineR13: workRow({
    adapter: 'selectRelaySearchEngine',
    reads: { query: upTo(2000), searchEngineId: upTo(120) },
    needs: [needs('query', 'A web-search query is required.')],
    // The adapter gets searchEngineId under the name selection. It isn't among the needs, so a
    // query may go out without a chosen engine.
    payload: ({ query, searchEngineId }) => ({ query, selection: searchEngineId }),
    fixed: { relayWebSearchOnly: true },
    absent: 'The choice of search engines is not available.',
  }),
}
