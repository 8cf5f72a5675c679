import type { PcbReadiness } from '@orvenix/model/pcb-display'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useMechanicalCore } from '../../../data/accessors/mechanical.ts'
import { useChangeSettings } from '../../../data/accessors/service.ts'
import {
  type BoardRequest,
  currentPcbDisplays,
  pcbReadinessResult,
  type PcbModelSet,
  type PcbModelSnapshot,
  refreshPcbDisplays,
} from './pcb-model-cache.ts'

export interface PcbModels {
  /** Those that are loaded, by the path of the board's file. */
  models: PcbModelSet
  loading: boolean
  /** A line for each board that has failed; empty when none has. */
  error: string
  /** Has all models made anew. */
  retry: () => void
  /** Whether KiCad is set up to make them; null until it is known. */
  readiness: PcbReadiness | null
  setupError: string
  fixing: boolean
  /** Chooses the KiCad that was suggested, and tries again. */
  fixSetup: () => Promise<void>
  /** How many models are wanted. */
  requested: number
}

/** Of one set of boards, at one attempt. */
interface Loading extends PcbModelSnapshot {
  run: string
  error: string
  ended: boolean
}

interface Setup {
  run: string
  readiness?: PcbReadiness
  error?: string
}

/** Detailed models of boards, which all screens share. Nothing is loaded while it isn't `active`. */
export function usePcbModels(projectId: string, boards: readonly BoardRequest[], active = true): PcbModels {
  const core = useMechanicalCore()
  const { mutateAsync: changeSettings } = useChangeSettings()
  const [attempt, setAttempt] = useState(0)
  const [loading, setLoading] = useState<Loading | null>(null)
  const [setup, setSetup] = useState<Setup | null>(null)
  const [fixing, setFixing] = useState(false)
  const last = useRef<{ attempt: number; snapshot: PcbModelSnapshot | null }>({ attempt, snapshot: null })

  const requests = JSON.stringify(boards) // an equal list in a new object starts nothing
  const wanted = useMemo(() => JSON.parse(requests) as BoardRequest[], [requests])
  const run = JSON.stringify([core.baseUrl, projectId, requests, attempt])

  useEffect(() => {
    if (!active || wanted.length === 0) return undefined
    let isCurrent = true
    const ask = async (): Promise<Setup> => {
      try {
        const boardPaths = wanted.map(({ path }) => path)
        const reply = await core.callTool('render_pcb_readiness', { projectId, boardPaths })
        return { run, readiness: pcbReadinessResult(reply) }
      } catch (error) {
        return { run, error: String(error) }
      }
    }
    void ask().then((answer) => isCurrent && setSetup(answer))
    return () => {
      isCurrent = false
    }
  }, [core, projectId, wanted, run, active])

  useEffect(() => {
    if (!active) return undefined
    const stopping = new AbortController()
    const { attempt: before, snapshot: previous } = last.current
    last.current.attempt = attempt
    const show = (change: Partial<Loading>) =>
      setLoading((shown) => ({ projectId, models: {}, error: '', ended: false, ...shown, ...change, run }))
    void refreshPcbDisplays(core, projectId, wanted, {
      previous,
      refresh: attempt !== before,
      signal: stopping.signal,
      publish(models, error) {
        last.current.snapshot = { projectId, models }
        show({ projectId, models, error, ended: false })
      },
    }).then(() => {
      if (!stopping.signal.aborted) show({ ended: true })
    })
    return () => stopping.abort()
  }, [core, projectId, wanted, run, attempt, active])

  const models = useMemo(() => currentPcbDisplays(loading, projectId, wanted), [loading, projectId, wanted])
  const current = loading?.run === run ? loading : null
  const { readiness = null, error: setupError = '' } = setup?.run === run ? setup : {}
  const retry = useCallback(() => setAttempt((count) => count + 1), [])
  return {
    models,
    loading: active && wanted.length > 0 && !current?.ended,
    error: current?.error ?? '',
    retry,
    readiness,
    setupError,
    fixing,
    async fixSetup() {
      const path = readiness?.suggested?.path
      if (!path || fixing) return
      setFixing(true)
      setSetup({ run, readiness })
      try {
        await changeSettings({ kicadCliPath: path })
        retry()
      } catch (error) {
        setSetup({ run, readiness, error: String(error) })
      } finally {
        setFixing(false)
      }
    },
    requested: wanted.length,
  }
}
