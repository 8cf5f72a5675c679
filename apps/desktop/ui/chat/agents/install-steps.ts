/** What an agent's hint on its installation comes down to. */
export interface InstallSteps {
  /** The address of a guide. */
  guide?: string
  /** Any one of them installs the agent. */
  commands: string[]
  /** What to do afterwards. */
  next?: string
}

const COMMANDS = /(?:curl|irm) [^,)]*|npm install [^(,]*|brew install [^),]*/g

export function installSteps(hint: string): InstallSteps {
  const commands = hint.match(COMMANDS) ?? []
  const prose = commands.reduce((text, command) => text.replace(command, () => ''), hint)
  return {
    guide: /https:\/\/[^\s),]+/.exec(prose)?.[0],
    commands: commands.map((command) => command.trim()),
    next: hint.split(', then ')[1] || undefined,
  }
}
