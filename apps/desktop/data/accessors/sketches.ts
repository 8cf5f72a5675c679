import { useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useCoreClient } from '../connection/provider.tsx'
import { projectKey, projectsKey, refresh } from '../connection/query-keys.ts'

/** For the sketch pad: where drawings and pictures are saved, and where they are read again. */
export function useSketchCore() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMemo(
    () => ({
      baseUrl: client.baseUrl,
      readFileBlob: (projectId: string, path: string) => client.readFileBlob(projectId, path),
      async createIdeaDraft() {
        const project = await client.createIdeaDraft()
        refresh(cache, projectsKey)
        return project
      },
      async uploadSketch(projectId: string, data: Blob, name: string) {
        const saved = await client.uploadSketch(projectId, data, name)
        refresh(cache, projectKey(projectId))
        return saved
      },
    }),
    [client, cache],
  )
}
