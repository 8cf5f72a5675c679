import type { Changes } from '@orvenix/common/changes'
import type { Settings } from '@orvenix/model/settings'
import type { SpeechCloudKeyInput } from '@orvenix/model/speech'
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useCoreClient } from '../connection/provider.tsx'
import { doctorKey, refresh, remoteKey, settingsKey, speechKey, writeAnswer } from '../connection/query-keys.ts'

/** The id by which the core service's computer is known for good; null when it tells none. */
export function useCoreIdentity() {
  const client = useCoreClient()
  return useQuery({
    queryKey: ['core-identity', client.baseUrl],
    queryFn: async () => (await client.health()).coreId || null,
    staleTime: Infinity,
  })
}

/** The settings of the installation. Other windows change them, too. */
export function useSettings() {
  const client = useCoreClient()
  return useQuery({ queryKey: settingsKey, queryFn: () => client.getSettings(), refetchOnWindowFocus: 'always' })
}

/** Whatever changes settings takes its turn: an answer that is overtaken would bring back what held before. */
export const settingsScope = { id: 'settings' }

/**
 * Changes settings at once. The changes name only what is to be different, down to one field of one agent. The core service lays
 * them over what holds at that moment, so that nothing is taken back that others have set.
 */
export function useChangeSettings() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    scope: settingsScope,
    mutationFn: (changes: Changes<Settings>) => client.patchSettings(changes),
    onSuccess: (settings) => writeAnswer(cache, settingsKey, settings),
    onSettled: () => refresh(cache, remoteKey), // what failed half-way has no event that would do it
  })
}

/** Agents that were only just found tell their models some seconds later. */
const LOOKS = 4
const LOOK_AGAIN_MS = 5000

/** What the core service has found on its computer: KiCad, agents, routers. */
export function useDoctor() {
  const client = useCoreClient()
  return useQuery({
    queryKey: doctorKey,
    queryFn: () => client.doctor(),
    staleTime: 60_000,
    refetchInterval({ state: { data, dataUpdateCount } }) {
      const isMissing = data?.agents.some(({ installed, models }) => installed && models.length === 0)
      return isMissing && dataUpdateCount < LOOKS ? LOOK_AGAIN_MS : false
    },
  })
}

export function useToolManifest() {
  const client = useCoreClient()
  return useQuery({ queryKey: ['tools'], queryFn: () => client.toolManifest(), staleTime: 60_000 })
}

export function useSpeechStatus() {
  const client = useCoreClient()
  return useQuery({ queryKey: speechKey, queryFn: () => client.speechStatus(), staleTime: 10_000 })
}

/** What prepares the ways of turning speech into text. Each acts at once. */
export function useSpeechSetup() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMemo(() => {
    const then = async (change: Promise<unknown>) => {
      await change
      refresh(cache, speechKey)
    }
    return {
      saveKey: (input: SpeechCloudKeyInput) => then(client.setSpeechCloud(input)),
      removeKey: () => then(client.clearSpeechCloud()),
      installLocal: () => then(client.installLocalSpeech()),
      /** Asks the host again what this computer can do by itself. */
      refreshNative: () => refresh(cache, ['native-speech']),
    }
  }, [client, cache])
}

/** Gives the function that has a recording written down. */
export const useTranscribeSpeech = () => useCoreClient().transcribeSpeech
