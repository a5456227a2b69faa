import type { OfficeAgent } from "./state";

export interface OfficeHandlers {
  /** The book on an agent's desk was opened. */
  handbook: (agentId: string) => void;
}

/** The office scene on its element. */
export class OfficeWorld {
  private constructor(
    private readonly host: HTMLElement,
    private readonly select: (agentId: string) => void,
  ) {}

  static async create(
    host: HTMLElement,
    select: (agentId: string) => void,
    _handlers: OfficeHandlers,
  ): Promise<OfficeWorld> {
    return new OfficeWorld(host, select);
  }

  sync(agents: readonly OfficeAgent[]): void {
    this.host.replaceChildren(
      ...agents.map(({ id, name }) => {
        const figure = document.createElement("button");
        figure.textContent = name;
        figure.onclick = () => this.select(id);
        return figure;
      }),
    );
  }

  zoomBy(_dir: number): void {}
  fitOffice(): void {}
  resetView(): void {}
  setInset(_px: number): void {}
  setShown(_on: boolean): void {}
  setOfficeLife(_on: boolean): void {}
  setWorkspace(_name: string | null): void {}
  sendMail(_from: string, _to: string): void {}
  agentAt(_x: number, _y: number): string | null {
    return null;
  }
  destroy(): void {
    this.host.replaceChildren();
  }
}
