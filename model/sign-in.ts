import * as z from 'zod'
import { someText } from './fields.ts'

/** Whether users sign in with a cloud account, or work in local mode without one. */
export const AuthMode = z.enum(['tallvine', 'local'])
export type AuthMode = z.infer<typeof AuthMode>

/** "pending": a device-code sign-in waits for approval in the browser. */
export const AuthStatus = z.enum(['signed_out', 'pending', 'signed_in', 'error'])
export type AuthStatus = z.infer<typeof AuthStatus>

/** An account. */
export const Principal = z.object({
  subject: z.string(),
  handle: z.string().optional(),
  displayName: z.string().optional(),
  email: z.string().optional(),
})
export type Principal = z.infer<typeof Principal>

export const AuthState = z.object({
  mode: AuthMode,
  status: AuthStatus,
  principal: Principal.optional(),
  /** The device-code sign-in under way. */
  pending: z
    .object({
      userCode: z.string(),
      verificationUri: z.string(),
      /** The same page with the code filled in. */
      verificationUriComplete: z.string(),
      expiresAt: z.string(),
    })
    .optional(),
  /** Why signing in failed, for the user. */
  error: z.string().optional(),
  /** The web dashboard of the cloud in use; links of the web application start at its origin. */
  dashboardUrl: z.string().optional(),
})
export type AuthState = z.infer<typeof AuthState>

export const AuthIdentity = z.object({ principal: Principal.nullable(), mode: AuthMode })
export type AuthIdentity = z.infer<typeof AuthIdentity>

// What the core service keeps and exchanges with the cloud. The names with underscores are those of RFC 8628.

/** The cloud sign-in that the core service keeps. It holds a credential: only the user may read its file. */
export const CloudAuthToken = Principal.extend({
  version: z.literal(1),
  apiOrigin: someText,
  token: someText,
  obtainedAt: z.string(),
  expiresAt: z.string(),
})
export type CloudAuthToken = z.infer<typeof CloudAuthToken>

const seconds = z.number().min(0)

export const DeviceCodeResponse = z.object({
  device_code: someText,
  user_code: someText,
  verification_uri: someText,
  verification_uri_complete: someText,
  expires_in: seconds,
  interval: seconds.default(5),
})
export type DeviceCodeResponse = z.infer<typeof DeviceCodeResponse>

export const DeviceTokenResponse = z.object({
  access_token: someText,
  token_type: z.string().default('Bearer'),
  expires_in: seconds,
})
export type DeviceTokenResponse = z.infer<typeof DeviceTokenResponse>

/** The answer while a sign-in isn't approved yet, or has failed. */
export const DeviceTokenError = z.object({ error: z.string(), error_description: z.string().optional() })
export type DeviceTokenError = z.infer<typeof DeviceTokenError>

/** The account behind a token. */
export const MeResponse = z.object({ user: Principal.nullable() })
export type MeResponse = z.infer<typeof MeResponse>
