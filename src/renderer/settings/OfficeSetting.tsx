/*
 * Offers the single switch for the office's animated life; reading and saving are left to Flag,
 * which gets the preference's name.
 */
import { Flag } from "../state/Flag";

const ABOUT =
  "An office boy and a supervisor walk about while agents work, and the cooler's water goes down and is refilled. " +
  "Off: the office stays as still as the agents. Also off while your system asks for reduced motion.";

export function OfficeSetting() {
  return (
    <>
      <h3>The office</h3>
      <p>What goes on there while your agents work.</p>
      <Flag of="officeLife" name="Office life" about={ABOUT} />
    </>
  );
}
