/*
 * Reads a model file and puts the result on a stage in the given viewport. A change of viewport,
 * file, path or attempt makes a new request object, and results and failures keep the request they
 * belong to, so comparing identities tells whether they are current.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { Object3D } from 'three'
import { useEffect, useMemo, useRef, useState } from 'react'
import { disposeModel } from '../three/dispose-model.ts'
import { ModelStage } from './model-stage.ts'
import { openModel } from './open-model.ts'

interface Shown {
  request: object
  stage: ModelStage
  model: Object3D
  /** The file's SHA-256. */
  digest: string
}

const LOST = 'The 3D graphics connection was interrupted. Retry to reopen the preview.'

/** Shows a model file in its place. The one before it stays on show until the next one has been read. */
export function useModelStage(viewport: HTMLElement | null, file: Blob | null | undefined, path: string) {
  const [attempt, setAttempt] = useState(0)
  const request = useMemo(() => ({ viewport, file, path, attempt }), [viewport, file, path, attempt])
  const [shown, setShown] = useState<Shown>()
  const [failure, setFailure] = useState<{ request: object; message: string }>()
  const stageRef = useRef<ModelStage>(undefined)
  const requestRef = useRef<object>(request)

  const close = () => {
    stageRef.current?.dispose()
    stageRef.current = undefined
  }
  // The cleanup runs when the viewport changes or the component goes, since a stage is bound to
  // the element it was made with.
  useEffect(() => close, [viewport])

  useEffect(() => {
    const { viewport, file, path } = request
    requestRef.current = request
    if (!viewport || !file) return undefined
    let isGone = false
    // The stage outlives the request that created it, so a later loss has to be charged to the
    // request current by then.
    const fail = (message: string) => {
      close()
      setShown(undefined)
      setFailure({ request: requestRef.current, message })
    }
    openModel(file, path)
      .then(({ model, digest }) => {
        // A model read for a replaced request never reaches the stage, so it has to be released
        // here.
        if (isGone) return disposeModel(model)
        const stage = (stageRef.current ??= new ModelStage(viewport, () => fail(LOST)))
        stage.show(model)
        setShown({ request, stage, model, digest })
      })
      .catch((error: unknown) => !isGone && fail(messageOf(error) || 'Could not open the model preview.'))
    return () => {
      isGone = true
    }
  }, [request])

  const error = failure?.request === request ? failure.message : null
  return {
    shown,
    error,
    isLoading: error === null && shown?.request !== request,
    /** Begins anew, also with the camera. */
    retry: () => {
      close()
      setShown(undefined)
      setAttempt(attempt + 1)
    },
  }
}
