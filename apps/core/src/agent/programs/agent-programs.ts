import { realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { ToolCallUpdate } from '@agentclientprotocol/sdk'
import { record } from '@orvenix/common/record'
import type { AgentId } from '@orvenix/model/agents'
import type { AgentPermissionMode } from '@orvenix/model/settings'

/** What is particular to one agent's program. All else they have in common through the Agent Client Protocol. */
export interface AgentProgram {
  id: AgentId
  displayName: string
  /** Its names on the search path. */
  names: string[]
  /** The command that installs it, and the page that tells more. */
  install: string
  guide: string
  /** The command with which its user signs in. */
  signIn: string
  /** How it is started as a server of the protocol on its standard input and output. */
  start(program: string, cwd: string): { command: string; args: string[]; env?: Record<string, string> }
  /** Its session modes: for a supervised chat, and for each way of working without approval. */
  modes?: Record<'supervised' | AgentPermissionMode, string>
  /** It keeps commands within the project by itself, and asks for those alone that are to go beyond. */
  confinesCommands?: true
  /** Files of a project from which it may start programs. Nothing keeps it from them. */
  projectSettings?: string[]
  /** The way of signing in that has to be named before a session begins, also when somebody is signed in. */
  login?: string
  /** What only this agent understands when a session begins. */
  sessionMeta?: Record<string, unknown>
  /** The call of a tool that a server of the Model Context Protocol offers; undefined for the agent's own tools. */
  mcpCall(call: ToolCallUpdate): McpCall | undefined
}

interface McpCall {
  server: string
  tool: string
  input: unknown
}

/** A name such as "server__tool". */
function named(name: unknown, input: unknown): McpCall | undefined {
  const [, server, tool] = typeof name === 'string' ? (/^(.+?)__(.+)$/.exec(name) ?? []) : []
  return server && tool ? { server, tool, input } : undefined
}

const UNTRUSTED = { trust_level: 'untrusted' }

/** These two speak protocols of their own. The build puts a translator for each beside the core service. */
const translator = (file: string, env: Record<string, string>) => ({
  command: process.execPath,
  args: [join(import.meta.dirname, '../agents', file)],
  env,
})

export const AGENT_PROGRAMS: AgentProgram[] = [
  {
    id: 'claude',
    displayName: 'Claude',
    names: ['claude'],
    install: 'npm install -g @anthropic-ai/claude-code',
    guide: 'https://code.claude.com/docs/en/setup',
    signIn: 'claude auth login',
    start: (program) => translator('claude.mjs', { CLAUDE_CODE_EXECUTABLE: program }),
    modes: { supervised: 'default', acceptEdits: 'default', auto: 'auto', bypass: 'default' },
    // Settings that come with a project could start programs, and allow what the user wants to be asked. Where every request
    // is to be allowed, it is allowed here: that way works for the system's administrator as well.
    sessionMeta: { claudeCode: { options: { settingSources: ['user'], allowDangerouslySkipPermissions: false } } },
    mcpCall: ({ name, rawInput }) => named(/^mcp__(.+)/.exec(name ?? '')?.[1], rawInput),
  },
  {
    id: 'codex',
    displayName: 'Codex',
    names: ['codex'],
    install: 'npm install -g @openai/codex',
    guide: 'https://developers.openai.com/codex/cli',
    signIn: 'codex login',
    start: (program, cwd) =>
      translator('codex.cjs', {
        CODEX_PATH: program,
        // The translator trusts every folder that nobody has decided about, and a trusted one may start programs.
        CODEX_CONFIG: JSON.stringify({ projects: { [cwd]: UNTRUSTED, [realpathSync(cwd)]: UNTRUSTED } }),
      }),
    confinesCommands: true,
    modes: { supervised: 'read-only', acceptEdits: 'workspace-write', auto: 'agent', bypass: 'agent-full-access' },
    mcpCall({ rawInput, _meta }) {
      const { server, tool, arguments: input } = record(rawInput) ?? {}
      return _meta?.['is_mcp_tool_call'] ? { server: String(server), tool: String(tool), input } : undefined
    },
  },
  {
    id: 'cursor',
    displayName: 'Cursor',
    names: ['cursor-agent'], // its shorter name "agent" is also that of others
    install:
      process.platform === 'win32'
        ? "irm 'https://cursor.com/install?win32=true' | iex"
        : 'curl https://cursor.com/install -fsS | bash',
    guide: 'https://cursor.com/docs/cli/installation',
    signIn: 'agent login',
    start: (command) => ({ command, args: ['acp'] }),
    projectSettings: ['.cursor/mcp.json', '.cursor/hooks.json'],
    login: 'cursor_login',
    mcpCall({ rawInput }) {
      const { providerIdentifier: server, toolName: tool, args: input } = record(rawInput) ?? {}
      return typeof server === 'string' && typeof tool === 'string' ? { server, tool, input } : undefined
    },
  },
  {
    id: 'grok',
    displayName: 'Grok',
    names: ['grok'],
    install: 'npm install -g @xai-official/grok',
    guide: 'https://docs.x.ai/build/overview',
    signIn: 'grok login',
    start: (command) => ({ command, args: ['agent', '--no-leader', 'stdio'] }),
    projectSettings: ['.grok'],
    mcpCall({ rawInput, _meta }) {
      const { tool_name: name, tool_input: input } = record(rawInput) ?? {}
      return record(_meta?.['x.ai/tool'])?.['name'] === 'use_tool' ? named(name, input) : undefined
    },
  },
]

/** In the form from which the page takes the command, the link and the next step. */
export const installHint = ({ install, guide, signIn }: AgentProgram): string =>
  `Install it with ${install}, guide: ${guide}, then sign in with \`${signIn}\`.`

/**
 * Where agents are looked for. An application that wasn't started from a terminal knows none of the folders that a shell
 * adds, and many of these programs need Node from one of them.
 */
export function agentPath(env: NodeJS.ProcessEnv = process.env): string {
  const usual = ['.local/bin', '.claude/local', '.grok/bin', '.npm-global/bin', '.bun/bin'].map((folder) =>
    join(homedir(), folder),
  )
  return env['ORVENIX_AGENT_PATH'] ?? [env['PATH'], ...usual, '/opt/homebrew/bin', '/usr/local/bin'].join(delimiter)
}
