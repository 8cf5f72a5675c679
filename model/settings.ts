import * as z from 'zod'
import { AgentId, ReasoningEffort, RuntimeMode } from './agents.ts'
import { EndpointKind, REMOTE_DEFAULT_PORT } from './endpoints.ts'
import { text } from './fields.ts'

const textOrNull = z.string().nullable().default(null)

/** Pasted paths come with blanks around them, and from Windows in quotation marks. */
const pathOrNull = z
  .string()
  .overwrite((path) => path.trim().replace(/^"(.*)"$/, '$1'))
  .nullable()
  .default(null)

/** The router that the user pinned for route runs. The board engines of the router catalog can't be pinned. */
export const PinnedRouter = z.enum(['qel_router', 'freerouting', 'wirewright'])
export type PinnedRouter = z.infer<typeof PinnedRouter>

export const AgentPermissionMode = z.enum(['acceptEdits', 'auto', 'bypass'])
export type AgentPermissionMode = z.infer<typeof AgentPermissionMode>

export const AgentSettings = z.object({
  /** Null: the program is looked for on the search path. */
  binaryPath: pathOrNull,
  /** Null: the agent's own default. */
  model: textOrNull,
  effort: ReasoningEffort.nullish(),
  permissionMode: AgentPermissionMode.default('acceptEdits'),
  extraAllowedTools: z.array(z.string()).default([]),
  /** The models that the composer offers. Empty: the first three that the agent's adapter knows. */
  pickerModels: z.array(z.string()).default([]),
})
export type AgentSettings = z.infer<typeof AgentSettings>

/** The second listener, through which paired phones reach the core service. */
export const RemoteSettings = z.object({
  enabled: z.boolean().default(false),
  host: z.string().default('0.0.0.0'),
  port: z.int().min(1).max(65_535).default(REMOTE_DEFAULT_PORT),
  /** The kind of endpoint that the pairing code lists first. */
  preferredEndpointKind: EndpointKind.nullish(),
  /** Absent means "auto": the relay is up while remote access is on and the core service is signed in. */
  relay: z.enum(['auto', 'off']).optional(),
  /** Absent, null or empty: the relay that belongs to the cloud. */
  relayUrl: z.string().trim().nullish(),
})
export type RemoteSettings = z.infer<typeof RemoteSettings>

export const NotificationSettings = z.object({
  /** False silences every paired phone, whatever the phone itself chose. */
  enabled: z.boolean().default(true),
})
export type NotificationSettings = z.infer<typeof NotificationSettings>

export const VoiceProvider = z.enum(['auto', 'on_device', 'cloud', 'local'])
export type VoiceProvider = z.infer<typeof VoiceProvider>

export const PushToTalkMode = z.enum(['hold', 'toggle'])
export type PushToTalkMode = z.infer<typeof PushToTalkMode>

export const VoiceSettings = z.object({
  provider: VoiceProvider.default('auto'),
  /** A language tag such as "en" or "de-AT". */
  language: text(2, 16).default('en'),
  pushToTalkMode: PushToTalkMode.default('hold'),
  /** Modifiers and a key joined by "+". */
  pushToTalkShortcut: text(1, 40).default('Alt+Space'),
})
export type VoiceSettings = z.infer<typeof VoiceSettings>

/**
 * The settings of one installation, which the core service keeps. An empty object reads as a complete record, so
 * that settings stored by an older version gain the newer fields.
 */
export const Settings = z.object({
  /** Null: the KiCad that the installation provides. */
  kicadCliPath: pathOrNull,
  /** Null: found automatically. */
  ngspicePath: pathOrNull,
  /** Null: the bridge's default origin. */
  qkPcbBridgeUrl: textOrNull,
  /** Outdated. It stays so that stored settings keep reading; nothing may start to use it. */
  router: z.enum(['qel_router', 'capacity', 'freerouting']).default('qel_router'),
  /** Absent or null: route runs use Freerouting and fall back to "qel_router". */
  preferredRouter: PinnedRouter.nullish(),
  /** Null: the default manifest on the maker's download host. */
  wirewrightManifestUrl: textOrNull,
  /** A KiCadRoutingTools build to use in place of the installed copy. */
  krtDir: pathOrNull,
  /** Whether board tools install a missing engine when a step first needs it. */
  autoInstallEngines: z.boolean().default(true),
  defaultAgent: AgentId.default('claude'),
  defaultRuntimeMode: RuntimeMode.default('full'),
  /** By agent id. A missing entry stands for `AgentSettings` with every default. */
  agents: z.record(z.string(), AgentSettings).default({}),
  /** Whether the core service outlives the application, for outside agents. */
  keepCoreRunning: z.boolean().default(false),
  /** Whether "Finish it" judges a placed board by the board workflow. Absent counts as true. */
  boardChecksInFinishIt: z.boolean().optional(),
  /** Whether browser agents are offered the tools that change a project, too. */
  webmcpWriteTools: z.boolean().default(false),
  errorReporting: z.boolean().default(true),
  /** Only counts once the choice is complete: read it through `usageArchiveAllowed`. */
  usageArchiveConsent: z.boolean().default(false),
  usageArchiveChoiceComplete: z.boolean().default(false),
  theme: z.enum(['system', 'light', 'dark']).default('system'),
  remote: RemoteSettings.prefault({}),
  notifications: NotificationSettings.prefault({}),
  /** Null: the signed-in person's personal organisation. */
  cloudOrgId: textOrNull,
  voice: VoiceSettings.prefault({}),
})
export type Settings = z.infer<typeof Settings>

/** An agent choice for a chat. */
export const ThreadAgentChoice = z.object({
  threadId: z.string().optional(),
  agentId: AgentId.optional(),
  model: z.string().optional(),
})
export type ThreadAgentChoice = z.infer<typeof ThreadAgentChoice>
