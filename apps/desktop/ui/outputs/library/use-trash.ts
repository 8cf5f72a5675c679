import { messageOf } from '@orvenix/common/message-of'
import type { OutputTrashCheck, OutputTrashEntry, OutputTrashResult } from '@orvenix/model/core-answers'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useOutputTrash } from '../../../data/accessors/output-trash.ts'

/** A file that can be moved to the trash, or back. */
export interface TrashItem {
  /** Its path on the way to the trash, the id of its entry on the way back. */
  key: string
  path: string
  size?: number | undefined
  /** Why it may go, or may not. */
  reason?: string
  eligible: boolean
  token?: string
  trashedAt?: string
}

interface Outcome {
  rows: OutputTrashResult[]
  /** What was done with them. */
  action: 'restored' | 'moved to Trash'
}

/**
 * Reviews files and moves them to the trash, or lists the trash and restores from it where no paths are given. `onChanged` gets
 * the paths of files that have moved; none where nobody knows what has.
 */
export function useTrash(projectId: string, paths: readonly string[] | null, onChanged: (paths: string[]) => void) {
  const trash = useOutputTrash()
  const [items, setItems] = useState<TrashItem[]>([])
  const [selected, setSelected] = useState<readonly string[]>([])
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [state, setState] = useState<'loading' | 'ready' | 'busy'>('loading')
  const latestLoad = useRef(0)

  const load = async () => {
    const number = ++latestLoad.current
    setState('loading')
    setError(null)
    setOutcome(null)
    try {
      const found = paths
        ? (await trash.reviewOutputTrash(projectId, [...paths])).files.map(itemOfCheck)
        : (await trash.listOutputTrash(projectId)).files.map(itemOfEntry)
      if (number !== latestLoad.current) return
      setItems(found)
      setSelected(paths ? found.flatMap(({ key, eligible }) => (eligible ? key : [])) : [])
    } catch (reason) {
      if (number !== latestLoad.current) return
      setError(messageOf(reason) || 'Could not inspect saved outputs.')
    }
    setState('ready')
  }
  const firstLoad = useRef(load)
  useEffect(() => {
    const counter = latestLoad
    void firstLoad.current()
    return () => {
      counter.current++ // an answer that arrives later has nobody to tell
    }
  }, [])

  /** Moves or restores what is selected; with ids it restores these. */
  const apply = async (restored?: string[]) => {
    const files = items.flatMap(({ key, path, eligible, token }) =>
      eligible && token && selected.includes(key) ? { path, token } : [],
    )
    const ids = restored ?? (paths ? null : [...selected])
    if (state === 'busy' || (ids ?? files).length === 0) return
    setState('busy')
    setError(null)
    try {
      const { results } = ids
        ? await trash.restoreOutputTrash(projectId, ids)
        : await trash.moveOutputsToTrash(projectId, files)
      const done = results.filter(({ ok }) => ok)
      setOutcome({ rows: results, action: ids ? 'restored' : 'moved to Trash' })
      setSelected([])
      if (ids && !paths) setItems(items.filter(({ key }) => !done.some(({ id }) => id === key)))
      onChanged(done.map(({ path }) => path))
    } catch (reason) {
      const why = messageOf(reason) || 'Check your connection.'
      setError(`The result could not be confirmed. ${why} Refresh this view to check saved files before retrying.`)
      onChanged([])
    }
    setState('ready')
  }

  const toggle = useCallback(({ key, eligible }: TrashItem) => {
    if (!eligible) return
    setSelected((keys) => (keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]))
  }, [])

  return { items, selected, outcome, error, state, load, apply, toggle }
}

const itemOfCheck = (check: OutputTrashCheck): TrashItem => ({ ...check, key: check.path })
const itemOfEntry = (entry: OutputTrashEntry): TrashItem => ({ ...entry, key: entry.id, eligible: true })
