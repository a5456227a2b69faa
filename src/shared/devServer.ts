/** A web server on this computer that an agent's command told of. */
export interface DevServer {
  port: number;
  url: string;
  /** Something answers there. */
  alive: boolean;
}
