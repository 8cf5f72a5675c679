import type { PairingOffer } from '@orvenix/model/devices'
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { CoreHttpError } from '../connection/http-error.ts'
import { useCore, useCoreClient } from '../connection/provider.tsx'
import { devicesKey, refresh, remoteKey, writeAnswer } from '../connection/query-keys.ts'

const ASK_AGAIN_MS = 5000

/** The phones and browsers that may come in from elsewhere. Other windows let them in and shut them out, too. */
export function useDevices() {
  const client = useCoreClient()
  return useQuery({
    queryKey: devicesKey,
    queryFn: () => client.listDevices(),
    staleTime: 0,
    refetchInterval: ASK_AGAIN_MS,
  })
}

/** Where this computer is reached from elsewhere. */
export function useRemoteState() {
  const client = useCoreClient()
  return useQuery({ queryKey: remoteKey, queryFn: () => client.remoteState(), staleTime: 0 })
}

/** Has HTTPS of the private network lead here, or ends that. */
export function useTailscaleServe() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (enabled: boolean) => client.serveThroughTailscale(enabled),
    onSuccess: (status) => writeAnswer(cache, remoteKey, status),
  })
}

export function useRevokeDevice() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (id: string) => client.revokeDevice(id),
    onSettled: () => refresh(cache, devicesKey),
  })
}

/** Asks for a code that lets one device in. */
export function useStartPairing() {
  const client = useCoreClient()
  return useMutation({ mutationFn: () => client.startPairing() })
}

/** Gives the function that withdraws the code on show; it lapses by itself, too. */
export function useCancelPairing(): () => void {
  const client = useCoreClient()
  return () => void client.cancelPairing().catch(() => {})
}

/** What has become of an offer to pair: the name of the device that got in, or that it ended before its time. */
export function usePairing({ expiresAt }: PairingOffer): { paired?: string; hasEnded?: boolean } {
  const client = useCoreClient()
  const cache = useQueryClient()
  const [outcome, setOutcome] = useState({})
  useEffect(() => {
    const events = client.subscribe(['device.*'], (event) => {
      if (event.topic === 'device.offer_ended' && event.expiresAt === expiresAt) setOutcome({ hasEnded: true })
      if (event.topic !== 'device.paired') return
      refresh(cache, devicesKey)
      setOutcome({ paired: event.label })
    })
    return () => events.close()
  }, [client, cache, expiresAt])
  return outcome
}

/** Notices, once the connection has broken, that this device isn't paired any more. */
export function useShutOut(onShutOut: () => void): void {
  const client = useCoreClient()
  const { sseStatus } = useCore()
  const { error } = useQuery({
    queryKey: ['device-me'],
    queryFn: () => client.deviceMe(),
    enabled: sseStatus === 'reconnecting',
    refetchInterval: ASK_AGAIN_MS,
    retry: false,
  })
  const isShutOut = error instanceof CoreHttpError && error.status === 401
  const tell = useEffectEvent(onShutOut)
  useEffect(() => {
    if (isShutOut) tell()
  }, [isShutOut])
}
