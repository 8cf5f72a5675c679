import type { PlacementCore } from '../../../data/accessors/placement.ts'
import { existing } from '../../../data/connection/http-error.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import type { KeptDraft } from './kept-drafts.ts'
import { decodePlacementDraft, encodePlacementDraft } from './placement-draft.ts'
import { type PlacementSource, placementSourceDraftPath } from './placement-source.ts'

const SAVED_ELSEWHERE =
  'another layout of this board has been saved meanwhile. Save again to replace it, or reopen the saved draft to see it'
const UNREADABLE = 'the layout that is saved of this board can’t be read. Save again to replace it'

type FileCore = Pick<PlacementCore, 'readFileBlob' | 'writeFile'>

/** The SHA-256 of the layout that is saved now; null when there is none. */
export async function savedLayout(core: FileCore, source: PlacementSource): Promise<string | null> {
  const path = placementSourceDraftPath(source)
  const file = await existing(core.readFileBlob(source.projectId, path, { expected: false }))
  return file && sha256Blob(file)
}

async function isReadable(core: FileCore, source: PlacementSource): Promise<boolean> {
  const file = await core.readFileBlob(source.projectId, placementSourceDraftPath(source))
  try {
    return decodePlacementDraft(await file.text(), source) !== ''
  } catch {
    return false
  }
}

/** Saves the layout in the project. One that somebody else has saved is replaced only after the user has been told. */
export const saveDraft = (core: FileCore, source: PlacementSource, draft: KeptDraft): Promise<void> =>
  draft.saveInTurn(async () => {
    const { history } = draft.state.getState()
    if (!history) return
    const file = new Blob(encodePlacementDraft(source, history.present), { type: 'text/plain' })
    const replaced = await savedLayout(core, source)
    if (!draft.knownFiles.has(replaced)) {
      draft.knownFiles.add(replaced)
      throw new Error((await isReadable(core, source)) ? SAVED_ELSEWHERE : UNREADABLE)
    }
    draft.knownFiles.add(await sha256Blob(file)) // even if no answer comes it may have been saved
    draft.keep() // after a crash, its copy would be taken for one that is older than this file
    await draft.copy.flush()
    await core.writeFile(source.projectId, placementSourceDraftPath(source), file, replaced)
    draft.state.setState({ savedRevision: history.revision })
    for (const copy of draft.aside) await draft.copy.remove(copy)
    draft.aside.clear()
  })
